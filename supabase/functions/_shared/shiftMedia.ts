import type { ShiftRecord } from './shiftRecord.ts'

/** A picture or video of a shift, still where it is stored. */
export interface StoredMedium {
  /** Begins with the id of its timeline entry. */
  id: string
  entryId: string
  timestamp: number
  type: 'photo' | 'video' | 'incident'
  caption?: string
  /** A path in the storage, or a whole data address. */
  source: { bucket: 'chat_media' | 'incidents'; path: string } | { dataUrl: string }
}

const UPLOAD_TEXT = /^[\w +]+Uploaded:\s*"(.*)"$/i

/**
 * The media of a shift's entries. Addresses elsewhere on the web are left out, so that reading a report tells nobody
 * about its readers; so are paths outside the officer's own folder at this agency, which the functions could open but the officer not.
 */
export function collectShiftMedia({ report, entries }: ShiftRecord): StoredMedium[] {
  const folder = `${report.guard_id}/${report.organization_id}/`
  return entries.flatMap((entry) => {
    const metadata = entry.metadata ?? {}
    const collect = (bucket: 'chat_media' | 'incidents', type: StoredMedium['type'], keys: string[], caption: string) =>
      [...new Set(keys.flatMap((key) => toTexts(metadata[key])))].flatMap((reference, i): StoredMedium[] => {
        const source = toSource(reference, bucket, folder)
        const item = { entryId: entry.id, timestamp: Date.parse(entry.timestamp), type, caption: caption || undefined }
        return source ? [{ id: `${entry.id}-${type}-${i}`, ...item, source }] : []
      })

    if (entry.type === 'INCIDENT') {
      const caption = String(metadata.description || entry.content)
      return [
        ...collect('incidents', 'incident', ['photos'], caption),
        ...collect('incidents', 'video', ['videos'], caption),
      ]
    }
    if (entry.type === 'IMAGE') {
      const caption = UPLOAD_TEXT.exec(entry.content)?.[1] ?? entry.content
      return [
        ...collect('chat_media', 'photo', ['storagePaths', 'storagePath', 'images', 'image'], caption),
        ...collect('chat_media', 'video', ['videoStoragePaths'], caption),
      ]
    }
    if (!metadata.isManualCheckIn) return []
    const notes = typeof metadata.notes === 'string' ? metadata.notes.trim() : ''
    const caption = notes ? `Location Check-In: ${notes}` : 'Location Check-In'
    return collect('chat_media', 'photo', ['storagePaths', 'storagePath', 'photoProof', 'imageBase64'], caption)
  })
}

function toSource(
  reference: string,
  bucket: 'chat_media' | 'incidents',
  folder: string,
): StoredMedium['source'] | null {
  if (/^data:image\/(jpeg|png|webp|gif);base64,/i.test(reference)) return { dataUrl: reference }
  const isOwn = reference.startsWith(folder) && !reference.includes('..') && !reference.includes('//')
  return isOwn ? { bucket, path: reference } : null
}

function toTexts(value: unknown): string[] {
  return (Array.isArray(value) ? value : [value]).filter((item) => typeof item === 'string' && item !== '')
}
