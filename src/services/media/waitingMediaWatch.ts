import { createLogger } from '../../config/logger'
import { watchPage } from '../offline/offlineEvents'
import { MEDIA_WAITING_EVENT, readWaitingMedia } from './waitingMediaStore'

const logger = createLogger('StorageService')

const FIRST_PAUSE_MS = 10_000
const LONGEST_PAUSE_MS = 300_000

/** Uploads waiting photos and videos as soon as the backend has their entries, for as long as the page lives. */
export function watchWaitingMedia(signal = new AbortController().signal): void {
  let pauseMs = FIRST_PAUSE_MS
  let timer: ReturnType<typeof setTimeout> | undefined

  async function send() {
    clearTimeout(timer)
    const isDone = await uploadAll()
    if (isDone || signal.aborted) return
    timer = setTimeout(() => void send(), pauseMs)
    pauseMs = Math.min(pauseMs * 2, LONGEST_PAUSE_MS)
  }
  function start() {
    pauseMs = FIRST_PAUSE_MS
    void send()
  }
  watchPage(signal, { onLeave: () => {}, onConnection: start, onSignIn: start })
  window.addEventListener(MEDIA_WAITING_EVENT, start, { signal })
  signal.addEventListener('abort', () => clearTimeout(timer))
  start()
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
