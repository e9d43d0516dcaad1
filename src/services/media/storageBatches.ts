import { createLogger } from '../../config/logger'
import type { UploadResult } from '../../types/media'
import { getErrorMessage } from '../../utils/errors'
import { EMPTY_FILE } from '../../utils/storageRules'
import { wait } from '../../utils/wait'
import { uploadBase64Image, uploadBase64Media, uploadFileWithProgress } from './storageUploads'

const logger = createLogger('StorageService')

export const UPLOAD_RETRY_CONFIG = { MAX_RETRIES: 3, INITIAL_DELAY_MS: 1000, MAX_DELAY_MS: 8000 } as const

const REFUSALS = ['too large', 'Invalid file type', 'Access denied', EMPTY_FILE]
/** Failures that another attempt cannot mend. */
const FINAL_FAILURES = [...REFUSALS, 'Authentication required']
const VIDEO_EXTENSIONS = ['mp4', 'mov', 'webm', '3gpp', '3gp']

interface ChatMediaItem {
  dataUrl: string
  /** "video", or anything else for a photo. */
  type: string
}

interface VideoProgress {
  fileIndex: number
  fileCount: number
  percent: number
}

/** Whether the message of a failed upload is about the file itself, whatever the connection. */
export function isRefusedFile(message: string): boolean {
  return REFUSALS.some((text) => message.includes(text))
}

/** Stores photos one after another. A failed one adds its message to `errors`, and the others go on. */
export async function uploadChatImages(
  dataUrls: string[],
  userId: string,
  folder?: string,
): Promise<{ paths: string[]; errors: string[] }> {
  const items = dataUrls.map((dataUrl) => ({ dataUrl, type: 'photo' }))
  const { imagePaths, errors } = await uploadChatMedia(items, userId, folder)
  logger.info(`Uploaded ${imagePaths.length}/${dataUrls.length} chat images`)
  return { paths: imagePaths, errors }
}

export async function uploadChatMedia(
  items: ChatMediaItem[],
  userId: string,
  folder?: string,
): Promise<{ imagePaths: string[]; videoPaths: string[]; errors: string[] }> {
  const base = nameBatch(userId, folder)
  const imagePaths: string[] = []
  const videoPaths: string[] = []
  const errors: string[] = []
  for (const [index, { dataUrl, type }] of items.entries()) {
    const isVideo = type === 'video'
    const path = `${base}_${index}.${isVideo ? 'mp4' : 'jpg'}`
    const result = await uploadDataUrlWithRetry('chat_media', path, dataUrl, userId)
    if (result.error) errors.push(result.error.message)
    else (isVideo ? videoPaths : imagePaths).push(result.path)
  }
  return { imagePaths, videoPaths, errors }
}

/** Stores all videos at the same time; paths and messages come back in the order of the files. */
export async function uploadVideoFiles(
  files: File[],
  userId: string,
  folder?: string,
  onProgress?: (progress: VideoProgress) => void,
): Promise<{ videoPaths: string[]; errors: string[] }> {
  const base = nameBatch(userId, folder)
  const results = await Promise.all(
    files.map((file, fileIndex) => {
      const path = `${base}_v${fileIndex}.${readVideoExtension(file.name)}`
      const report =
        onProgress &&
        (({ percent }: { percent: number }) => onProgress({ fileIndex, fileCount: files.length, percent }))
      return retryUpload('Video upload', () => uploadFileWithProgress('chat_media', path, file, report, userId))
    }),
  )
  return {
    videoPaths: results.filter(({ error }) => !error).map(({ path }) => path),
    errors: results.flatMap(({ error }) => (error ? [error.message] : [])),
  }
}

function uploadDataUrlWithRetry(bucket: string, path: string, dataUrl: string, userId: string): Promise<UploadResult> {
  const upload = dataUrl.startsWith('data:video/') ? uploadBase64Media : uploadBase64Image
  return retryUpload('Upload', () => upload(bucket, path, dataUrl, userId))
}

async function retryUpload(name: string, upload: () => Promise<UploadResult>): Promise<UploadResult> {
  const { MAX_RETRIES, INITIAL_DELAY_MS, MAX_DELAY_MS } = UPLOAD_RETRY_CONFIG
  for (let attempt = 1; ; attempt++) {
    const result = await upload().catch((error) => ({ path: '', error: { message: getErrorMessage(error) } }))
    if (!result.error && result.path) return result
    const message = result.error?.message || 'Upload failed'
    if (attempt === MAX_RETRIES || FINAL_FAILURES.some((text) => message.includes(text))) {
      return { path: '', error: { message } }
    }
    const delayMs = Math.min(INITIAL_DELAY_MS * 2 ** (attempt - 1), MAX_DELAY_MS)
    logger.warn(`${name} failed, attempt ${attempt}/${MAX_RETRIES}. Retrying in ${delayMs}ms...`)
    await wait(delayMs)
  }
}

let lastBatchTime = 0

/** Everything sent together carries the same time in its name, and nothing else does: it would be replaced. */
function nameBatch(userId: string, folder = 'general'): string {
  lastBatchTime = Math.max(Date.now(), lastBatchTime + 1)
  return `${userId}/${folder}/${lastBatchTime}`
}

function readVideoExtension(fileName: string): string {
  const extension = fileName.slice(fileName.lastIndexOf('.') + 1).toLowerCase()
  return VIDEO_EXTENSIONS.includes(extension) ? extension : 'mp4'
}
