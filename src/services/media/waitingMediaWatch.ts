import { createLogger } from '../../config/logger'
import { keepSending } from '../offline/keepSending'
import { MEDIA_WAITING_EVENT, readWaitingMedia } from './waitingMediaStore'

const logger = createLogger('StorageService')

/** Uploads waiting photos and videos as soon as the backend has their entries, for as long as the page lives. */
export function watchWaitingMedia(signal = new AbortController().signal): void {
  keepSending(uploadAll, MEDIA_WAITING_EVENT, signal)
}

async function uploadAll(): Promise<boolean> {
  // A night's pictures are many megabytes: without a network there is no use in reading them.
  if (!navigator.onLine) return false
  try {
    if ((await readWaitingMedia()).length === 0) return true
    const { uploadWaitingMedia } = await import('../patrolMediaService')
    return await uploadWaitingMedia()
  } catch (error) {
    logger.warn('Waiting media could not be uploaded', error)
    return false
  }
}
