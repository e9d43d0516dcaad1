import { createLogger } from '../../config/logger'
import type { VideoPreview } from '../../types/media'
import { ExpiringCache } from '../../utils/expiringCache'
import { isMediaUrl } from '../../utils/storedPictures'
import { createPerUser } from '../backend/perUser'
import { findRenewalTime, getSignedUrl, getSignedUrlsBatch, mediaKey, SIGNED_URL_LIFETIME_S } from './signedUrls'

const logger = createLogger('StorageService')

const PREVIEW_SIZE_PX = 240
const PREVIEW_QUALITY = 0.65
const LOAD_TIMEOUT_MS = 10_000
/** Many recordings begin with a dark or shaking picture. */
const FRAME_TIME_S = 1

class PreviewState {
  readonly thumbnails = new ExpiringCache<string>()
  /** Previews being made, so that no video is decoded twice at a time. */
  readonly pending = new Map<string, Promise<VideoPreview>>()
}

const readState = createPerUser(() => new PreviewState())

/** The address of a video and a small picture of it; either may be missing. */
export async function getVideoPreview(
  bucket: string,
  path: string,
  lifetimeS = SIGNED_URL_LIFETIME_S,
): Promise<VideoPreview> {
  if (!path) return { signedUrl: null, thumbnailUrl: null }
  return makePreview(readState(), mediaKey(bucket, path, lifetimeS), lifetimeS, () =>
    getSignedUrl(bucket, path, lifetimeS),
  )
}

/** Makes the pictures of a list of videos before they are shown. */
export async function prefetchVideoPreviews(
  bucket: string,
  paths: string[],
  lifetimeS = SIGNED_URL_LIFETIME_S,
): Promise<void> {
  try {
    const state = readState()
    const toKey = (path: string) => mediaKey(bucket, path, lifetimeS)
    const missing = paths.filter((path) => path && !isMediaUrl(path) && !state.thumbnails.read(toKey(path)))
    const urls = await getSignedUrlsBatch(bucket, missing, lifetimeS)
    await Promise.all([...urls].map(([path, url]) => makePreview(state, toKey(path), lifetimeS, async () => url)))
  } catch (error) {
    logger.warn('Video preview prefetch failed:', error)
  }
}

/** The frame after one second as a JPEG data URL that fits into a square of `maxSize` pixels. */
export function generateVideoThumbnail(url: string, maxSize = 320, quality = 0.7): Promise<string | null> {
  return new Promise((done) => {
    const video = document.createElement('video')
    const finish = (thumbnail: string | null) => {
      clearTimeout(timer)
      video.onloadedmetadata = video.onseeked = video.onerror = null
      video.removeAttribute('src')
      video.load()
      done(thumbnail)
    }
    const timer = setTimeout(() => finish(null), LOAD_TIMEOUT_MS)
    video.muted = true
    video.playsInline = true
    video.crossOrigin = 'anonymous'
    video.preload = 'metadata'
    // iPhones load a picture only once one is asked for.
    video.onloadedmetadata = () => {
      video.currentTime = Math.min(FRAME_TIME_S, video.duration || 0)
    }
    video.onseeked = () => finish(drawFrame(video, maxSize, quality))
    video.onerror = () => {
      logger.warn('Failed to load video for thumbnail generation')
      finish(null)
    }
    video.src = url
  })
}

function makePreview(
  { pending, thumbnails }: PreviewState,
  key: string,
  lifetimeS: number,
  findUrl: () => Promise<string | null>,
): Promise<VideoPreview> {
  const make = async (): Promise<VideoPreview> => {
    const signedUrl = await findUrl()
    if (!signedUrl) return { signedUrl: null, thumbnailUrl: null }
    const known = thumbnails.read(key)
    if (known) return { signedUrl, thumbnailUrl: known }
    const thumbnailUrl = await generateVideoThumbnail(signedUrl, PREVIEW_SIZE_PX, PREVIEW_QUALITY)
    if (thumbnailUrl) thumbnails.store(key, thumbnailUrl, findRenewalTime(lifetimeS))
    return { signedUrl, thumbnailUrl }
  }
  const preview = pending.get(key) ?? make().finally(() => pending.delete(key))
  pending.set(key, preview)
  return preview
}

function drawFrame(video: HTMLVideoElement, maxSize: number, quality: number): string | null {
  try {
    const scale = Math.min(maxSize / video.videoWidth, maxSize / video.videoHeight, 1)
    const canvas = document.createElement('canvas')
    canvas.width = Math.round(video.videoWidth * scale)
    canvas.height = Math.round(video.videoHeight * scale)
    const surface = canvas.getContext('2d')
    if (!surface) return null
    surface.drawImage(video, 0, 0, canvas.width, canvas.height)
    return canvas.toDataURL('image/jpeg', quality)
  } catch (error) {
    logger.warn('Failed to generate video thumbnail:', error)
    return null
  }
}
