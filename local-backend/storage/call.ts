import type { BackendContext, Caller } from '../context.ts'
import { StorageError } from './errors.ts'
import type { FileStore } from './files.ts'

/** A request to the storage with the address taken apart. */
export interface StorageCall {
  context: BackendContext
  files: FileStore
  request: Request
  caller: Caller
  /** What the address says before the bucket: '', public, authenticated, sign or list. */
  mode: string
  bucketId: string
  /** The object's path; '' for requests about several objects. */
  name: string
}

const ADDRESS = /^\/storage\/v1\/object\/(?:(public|authenticated|sign|list)\/)?([^/]+)\/?(.*)$/

export function readAddress(request: Request): Pick<StorageCall, 'mode' | 'bucketId' | 'name'> {
  const [, mode = '', bucketId = '', name = ''] = ADDRESS.exec(new URL(request.url).pathname) ?? []
  try {
    return { mode, bucketId: decodeURIComponent(bucketId), name: decodeURIComponent(name) }
  } catch {
    throw new StorageError(400, 'InvalidKey', `Invalid key: ${name}`)
  }
}

export async function readJson<T>(request: Request): Promise<T> {
  try {
    return (await request.json()) as T
  } catch {
    throw new StorageError(400, 'InvalidRequest', 'The body is not valid JSON')
  }
}
