import { createLogger } from '../../config/logger'
import type { UploadProgress, UploadResult } from '../../types/media'
import { decodeDataUrl } from '../../utils/dataUrl'
import { getErrorMessage } from '../../utils/errors'
import { INVALID_BUCKET, isStorageBucket, validateStoragePath, validateStoredFile } from '../../utils/storageRules'
import { withTimeout } from '../../utils/withTimeout'
import { readDeviceSession } from '../backend/deviceSession'
import { requireFileStore } from '../backend/fileStore'
import { BACKEND_URL, backendClient } from '../backendClient'
import { placeFile } from './storageAccess'

const logger = createLogger('StorageService')

export const NOT_INITIALISED = 'The backend is not initialised'

const CONNECTION_FAILURE = 'Network error during upload'
/** A dead connection is not reported for a quarter of an hour or more, also when only the answer is missing. */
const SILENCE_LIMIT_MS = 120_000
/** Where nothing tells of the progress, the whole upload gets the time that it takes on the slowest line. */
const SLOWEST_BYTES_PER_MS = 4

type ProgressListener = (progress: UploadProgress) => void

/**
 * Stores a file; one that already lies at the path is replaced. Without `userId` it is the signed-in person's. Records
 * name it by the path in the result, which also holds the agency of evidence.
 */
export async function uploadFile(bucket: string, path: string, file: Blob, userId?: string): Promise<UploadResult> {
  const place = await findPlace(bucket, path, file, userId)
  if (place.error) return place
  const upload = requireFileStore().from(bucket).upload(place.path, file, { upsert: true, contentType: file.type })
  const timeoutMs = SILENCE_LIMIT_MS + file.size / SLOWEST_BYTES_PER_MS
  const { data, error } = await withTimeout(upload, timeoutMs, CONNECTION_FAILURE).catch((failure) => ({
    data: null,
    error: { message: getErrorMessage(failure) },
  }))
  return error ? failUpload(error.message) : { path: data.path ?? '', error: null }
}

/** The same, sent by hand: the backend client tells nothing on the way. */
export async function uploadFileWithProgress(
  bucket: string,
  path: string,
  file: Blob,
  onProgress?: ProgressListener,
  userId?: string,
): Promise<UploadResult> {
  if (!onProgress) return uploadFile(bucket, path, file, userId)
  const place = await findPlace(bucket, path, file, userId)
  if (place.error) return place
  const session = await readDeviceSession()
  if (!session) return failUpload('No active session for upload')
  const url = `${BACKEND_URL}/storage/v1/object/${bucket}/${place.path.split('/').map(encodeURIComponent).join('/')}`
  const failure = await sendFile(url, file, session.access_token, onProgress)
  if (failure) return failUpload(failure)
  logger.info(`Upload complete: ${place.path}`)
  return place
}

/** Throws when the content of the data URL is not valid Base64. */
export async function uploadBase64Image(
  bucket: string,
  path: string,
  dataUrl: string,
  userId?: string,
): Promise<UploadResult> {
  return uploadBase64ImageWithProgress(bucket, path, dataUrl, undefined, userId)
}

export async function uploadBase64ImageWithProgress(
  bucket: string,
  path: string,
  dataUrl: string,
  onProgress?: ProgressListener,
  userId?: string,
): Promise<UploadResult> {
  const image = decodeDataUrl(dataUrl)
  if (!image) return failUpload('Invalid base64 data')
  return uploadFileWithProgress(bucket, path, toFile(image, 'image', 'jpg'), onProgress, userId)
}

export async function uploadBase64Media(
  bucket: string,
  path: string,
  dataUrl: string,
  userId?: string,
): Promise<UploadResult> {
  const media = decodeDataUrl(dataUrl)
  if (!media) return failUpload('Invalid base64 data')
  return uploadFile(bucket, path, toFile(media, 'media', 'mp4'), userId)
}

/** What keeps the person from writing there, as a text for them; null when nothing does. */
export async function findPathRefusal(
  bucket: string,
  path: string,
  userId: string | undefined,
  purpose: 'upload' | 'delete',
): Promise<string | null> {
  if (!backendClient) return NOT_INITIALISED
  if (!isStorageBucket(bucket)) return INVALID_BUCKET
  const ownerId = userId || (await readDeviceSession())?.user.id
  if (!ownerId) return `Authentication required for ${purpose}`
  return validateStoragePath(path, ownerId)
}

async function findPlace(bucket: string, path: string, file: Blob, userId?: string): Promise<UploadResult> {
  const refusal = await findPathRefusal(bucket, path, userId, 'upload')
  if (refusal || !isStorageBucket(bucket)) return failUpload(refusal ?? INVALID_BUCKET)
  const fileRefusal = validateStoredFile(bucket, file)
  if (fileRefusal) return failUpload(fileRefusal)
  return { path: await placeFile(bucket, path), error: null }
}

function failUpload(message: string): UploadResult {
  logger.warn('Upload failed:', message)
  return { path: '', error: { message } }
}

/** Resolves to what went wrong, or to null. */
function sendFile(url: string, file: Blob, token: string, onProgress: ProgressListener): Promise<string | null> {
  return new Promise((done) => {
    const request = new XMLHttpRequest()
    let silence: ReturnType<typeof setTimeout> | undefined
    const giveUp = () => {
      done(CONNECTION_FAILURE)
      request.abort()
    }
    request.upload.onprogress = ({ lengthComputable, loaded, total }) => {
      // Not before the first bytes: of many videos, some wait for their turn.
      clearTimeout(silence)
      silence = setTimeout(giveUp, SILENCE_LIMIT_MS)
      if (lengthComputable) onProgress({ loaded, total, percent: Math.round((loaded / total) * 100) })
    }
    request.onloadend = () => clearTimeout(silence)
    request.onload = () => {
      const isAccepted = request.status >= 200 && request.status < 300
      const type = request.getResponseHeader('Content-Type') ?? ''
      // A network's own sign-in page accepts everything, or refuses it in its own words.
      if (isAccepted ? !type.includes('json') : type.includes('html')) done(CONNECTION_FAILURE)
      else done(isAccepted ? null : `Upload failed: ${request.statusText || readRefusal(request)}`)
    }
    request.onerror = () => done(CONNECTION_FAILURE)
    request.onabort = () => done('Upload cancelled')
    request.open('POST', url)
    request.setRequestHeader('Authorization', `Bearer ${token}`)
    request.setRequestHeader('x-upsert', 'true')
    request.setRequestHeader('Content-Type', file.type)
    request.send(file)
  })
}

/** Since HTTP/2 a status has no text; the backend's answer says more anyway. */
function readRefusal({ responseText, status }: XMLHttpRequest): string {
  try {
    return JSON.parse(responseText).message || String(status)
  } catch {
    return String(status)
  }
}

function toFile(media: Blob, name: string, usualExtension: string): File {
  const subtype = media.type.split('/')[1] || usualExtension
  return new File([media], `${name}.${subtype === 'quicktime' ? 'mov' : subtype}`, { type: media.type })
}
