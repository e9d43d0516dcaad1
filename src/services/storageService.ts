import { createLogger } from '../config/logger'
import type { StorageError } from '../types/media'
import { isMediaUrl } from '../utils/storedPictures'
import { fileStore, requireFileStore } from './backend/fileStore'
import { findPathRefusal, NOT_INITIALISED } from './media/storageUploads'

export { BUCKET_CONFIG } from '../config/storageBuckets'
export { getChatImageUrls, getSignedUrl, getSignedUrlsBatch } from './media/signedUrls'
export { uploadChatImages, uploadChatMedia, uploadVideoFiles } from './media/storageBatches'
export {
  uploadBase64Image,
  uploadBase64ImageWithProgress,
  uploadBase64Media,
  uploadFile,
  uploadFileWithProgress,
} from './media/storageUploads'
export { generateVideoThumbnail, getVideoPreview, prefetchVideoPreviews } from './media/videoPreviews'

const logger = createLogger('StorageService')

const NOTHING_DELETED = 'Nothing was deleted. The file is gone, or it has to stay.'

/** Removes one of the person's own files. */
export async function deleteFile(
  bucket: string,
  path: string,
  userId?: string,
): Promise<{ error: StorageError | null }> {
  const refusal = await findPathRefusal(bucket, path, userId, 'delete')
  if (refusal) {
    logger.error('Path validation failed for delete:', refusal)
    return { error: { message: refusal } }
  }
  const { data, error } = await requireFileStore().from(bucket).remove([path])
  // A file that must stay is hidden from the request, and the answer is an empty list.
  if (data?.length === 0) return { error: { message: NOTHING_DELETED } }
  return { error: error && { message: error.message } }
}

export async function downloadFile(
  bucket: string,
  path: string,
): Promise<{ data: Blob | null; error: StorageError | null }> {
  if (!fileStore) return { data: null, error: { message: NOT_INITIALISED } }
  const { data, error } = await fileStore.from(bucket).download(path)
  return { data, error: error && { message: error.message } }
}

/** The lasting address of a file in a public bucket. */
export function getPublicUrl(bucket: string, path: string): string | null {
  if (!fileStore || !path) return null
  if (isMediaUrl(path)) return path
  return fileStore.from(bucket).getPublicUrl(path).data.publicUrl || null
}
