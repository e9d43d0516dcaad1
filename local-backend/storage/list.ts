import type { StoredObject } from './objects.ts'

export interface ListOptions {
  prefix?: string
  limit?: number
  offset?: number
  search?: string
  sortBy?: { column?: string; order?: string }
}

/** Files and folders right below `folder`; a folder is an entry without id. */
export function listEntries(objects: StoredObject[], folder: string, options: ListOptions) {
  const entries = new Map<string, Record<string, unknown> & { name: string }>()
  for (const object of objects) {
    const [name = '', ...deeper] = object.name.slice(folder.length).split('/')
    const { id, created_at, updated_at, metadata } = object
    const isFolder = deeper.length > 0
    entries.set(
      name,
      isFolder
        ? { name, id: null, created_at: null, updated_at: null, last_accessed_at: null, metadata: null }
        : { name, id, created_at, updated_at, last_accessed_at: updated_at, metadata },
    )
  }
  const { limit = 100, offset = 0, search = '', sortBy } = options
  const column = sortBy?.column ?? 'name'
  const direction = sortBy?.order === 'desc' ? -1 : 1
  return [...entries.values()]
    .filter((entry) => entry.name.toLowerCase().includes(search.toLowerCase()))
    .sort((a, b) => direction * String(a[column]).localeCompare(String(b[column])))
    .slice(offset, offset + limit)
}
