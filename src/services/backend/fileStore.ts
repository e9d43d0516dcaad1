import { StorageClient } from '@supabase/storage-js'
import { BACKEND_URL, backendClient } from '../backendClient'

/** The backend's files; null in mock mode. */
export const fileStore =
  backendClient && new StorageClient(`${BACKEND_URL}/storage/v1`, {}, backendClient.fetchSignedIn)

/** The files, for services that can do nothing in mock mode. */
export function requireFileStore(): StorageClient {
  if (!fileStore) throw new Error('The backend client is not configured')
  return fileStore
}
