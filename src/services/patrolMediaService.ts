/** Photos and videos of patrol entries: uploaded at once, or kept on the device until there is a network. */
import { createLogger } from '../config/logger'
import type { LogEntry } from '../types/log'
import { decodeDataUrl } from '../utils/dataUrl'
import { getErrorMessage } from '../utils/errors'
import { runAlone } from '../utils/runAlone'
import { validateStoredFile } from '../utils/storageRules'
import { TimeoutError, withTimeout } from '../utils/withTimeout'
import { readAnswer, retryChange } from './backend/backendAnswers'
import { backendClient, requireBackendClient } from './backendClient'
import { ENTRY_PATIENCE_MS } from './logService'
import { isRefusedFile, uploadChatImages, uploadVideoFiles } from './media/storageBatches'
import { uploadFile } from './media/storageUploads'
import {
  MEDIA_WAITING_EVENT,
  type MediaFile,
  readWaitingMedia,
  type WaitingMedia,
  waitingMediaStore,
} from './media/waitingMediaStore'
import { holdLog } from './offlineLogService'
import { offlineService } from './offlineService'

const logger = createLogger('StorageService')

/** An entry that is neither on the backend nor in a queue was deleted; this long after, nobody looks for it. */
const ORPHAN_LIFETIME_MS = 604_800_000

/**
 * Uploads that go on although the officer no longer waits for them, by entry: each brings the first of its waiting files.
 * A second one would only share the slow line with it.
 */
const slowUploads = new Map<string, ReturnType<typeof uploadOne>>()

/** The same for evidence whose report is not sent yet, by its content. */
const evidenceUnderWay = new Map<MediaFile, ReturnType<typeof uploadOne>>()

export interface StoredMedia {
  photoPaths: string[]
  videoPaths: string[]
  /** Waiting on the device; their paths enter the entry's row later. */
  waitingFiles: MediaFile[]
}

/** Who waits for the files of an entry, by its id. */
const waitingForFiles = new Map<string, () => void>()

/** Without an agency, the files are for the one in which the officer works now. */
type MediaForAgency = WaitingMedia & { agencyId?: string | null }

/**
 * Throws when a file is refused, or when neither the network nor the device takes it. Until the entry is recorded, the
 * device holds it with its files: the app may end while these go up, and while they are made `smaller`, which takes an old
 * phone seconds.
 */
export async function storeEntryMedia(
  entry: LogEntry,
  userId: string,
  folder: string,
  originals: MediaFile[],
  smaller = Promise.resolve(originals),
): Promise<StoredMedia> {
  if (!backendClient) {
    checkFiles(await smaller)
    return { photoPaths: [], videoPaths: [], waitingFiles: [] }
  }
  let media = { id: entry.id, timestamp: Date.now(), userId, folder, files: originals }
  const releaseLog = holdLog({ ...entry, metadata: { ...entry.metadata, isUploadPending: true } })
  waitingMediaStore.put('queue', media)
  try {
    const files = await smaller
    checkFiles(files)
    media = { ...media, timestamp: Date.now(), files }
    waitingMediaStore.put('queue', media)
    const waitUntil = Date.now() + ENTRY_PATIENCE_MS
    const { refusal, ...stored } = await upload(media, waitUntil)
    if (refusal) throw new Error(refusal)
    if (stored.waitingFiles.length > 0) await keepOnDevice({ ...media, files: stored.waitingFiles })
    // The files stay until the backend has the entry with their paths.
    else window.dispatchEvent(new Event(MEDIA_WAITING_EVENT))
    return stored
  } catch (error) {
    releaseLog()
    waitingMediaStore.put('done', media)
    throw error
  }
}

function checkFiles(files: MediaFile[]): void {
  for (const file of files) {
    const refusal = validateStoredFile('chat_media', toBlob(file))
    if (refusal) throw new Error(refusal)
  }
}

/**
 * Stores evidence while its incident is being reported. Resolves to its path, or to null when it has to wait for a network:
 * `keepOnDevice` takes it together with the report, also while it is still on its way. Throws when it is refused.
 */
export async function uploadEvidence(userId: string, name: string, file: MediaFile): Promise<string | null> {
  if (!navigator.onLine) return null
  const sending = sendEvidence(userId, name, file)
  evidenceUnderWay.set(file, sending)
  const { path, error = '' } = await sending
  evidenceUnderWay.delete(file)
  if (isRefusedFile(error)) throw new Error(error)
  return path || null
}

async function sendEvidence(userId: string, name: string, file: MediaFile, folder = 'incidents') {
  const { path, error } = await uploadFile(
    'incidents',
    `${userId}/${folder}/${Date.now()}_${name}`,
    toBlob(file),
    userId,
  )
  return { path, error: error?.message }
}

/** Resolves once all files of the entry are up, if this page lives until then. */
export function whenUploaded(entryId: string): Promise<void> {
  return new Promise((done) => waitingForFiles.set(entryId, done))
}

/** Uploads what waits of the signed-in person; false when some of it still has to wait. */
export async function uploadWaitingMedia(): Promise<boolean> {
  if (!backendClient || !navigator.onLine) return false
  const { data } = await backendClient.auth.getSession()
  const userId = data.session?.user.id
  if (!userId) return false
  let isDone = true
  await runAlone('tq_waiting_media', async () => {
    for (const media of await readWaitingMedia()) {
      if (media.userId !== userId) continue
      const isComplete = await completeEntry(media).catch((error) => {
        logger.warn(`The media of entry ${media.id} still wait:`, error)
        return false
      })
      isDone &&= isComplete
    }
  })
  return isDone
}

async function completeEntry(listed: WaitingMedia): Promise<boolean> {
  const entry = await addFiles(listed.id)
  const isOrphan = !offlineService.holdsEntry(listed.id) && Date.now() - listed.timestamp > ORPHAN_LIFETIME_MS
  // Without its mark the entry is complete: only the answer to that was lost.
  const isOver = entry ? !entry.is_pending : isOrphan
  if (isOver) waitingMediaStore.put('done', listed)
  if (isOver || !entry) return isOver
  // The officer's own tap may have sent some of the files since the list was read, and then recorded the entry with them.
  const media = await waitingMediaStore.find(listed.id)
  if (!media) return true
  // The officer may work for another agency by now.
  const { refusal, waitingFiles, ...added } = await upload({ ...media, agencyId: entry.organization_id })
  if (refusal) logger.error(`A file of entry ${media.id} was refused:`, refusal)
  const sent = {
    photoPaths: [...(media.sent?.photoPaths ?? []), ...added.photoPaths],
    videoPaths: [...(media.sent?.videoPaths ?? []), ...added.videoPaths],
  }
  // Where the entry's answer gets lost, the same photo would else go up again, and stand there twice.
  waitingMediaStore.put('queue', { ...media, files: waitingFiles, sent })
  await waitingMediaStore.settle()
  // Without an answer the session has ended since, and the files belong to nothing yet.
  if (!(await retryChange(() => addFiles(media.id, { ...sent, waitingFiles })))) return false
  const isDone = waitingFiles.length === 0
  if (isDone) waitingMediaStore.put('done', media)
  await waitingMediaStore.settle()
  if (isDone) {
    waitingForFiles.get(media.id)?.()
    waitingForFiles.delete(media.id)
  }
  return isDone
}

/** Resolves to what the backend knows of the entry, or to null when it has none. */
async function addFiles(
  entryId: string,
  stored?: StoredMedia,
): Promise<{ organization_id: string | null; is_pending: boolean } | null> {
  const files = stored && {
    p_photos: stored.photoPaths,
    p_videos: stored.videoPaths,
    p_is_last: stored.waitingFiles.length === 0,
  }
  const change = requireBackendClient().rpc('add_entry_files', { p_entry_id: entryId, ...files })
  return readAnswer(change.maybeSingle())
}

/** One file after another; the first that gets no answer leaves the others on the device. */
async function upload(media: MediaForAgency, waitUntil?: number) {
  const stored: StoredMedia = { photoPaths: [], videoPaths: [], waitingFiles: [] }
  let refusal: string | undefined
  for (const file of media.files) {
    if (!navigator.onLine || stored.waitingFiles.length > 0) {
      stored.waitingFiles.push(file)
      continue
    }
    const sending = slowUploads.get(media.id) ?? uploadOne(file, media)
    slowUploads.delete(media.id)
    const { path, error = '' } = await (waitUntil ? withTimeout(sending, waitUntil - Date.now()) : sending).catch(
      (failure) => {
        if (failure instanceof TimeoutError) slowUploads.set(media.id, sending)
        return { path: undefined, error: getErrorMessage(failure) }
      },
    )
    if (path) (typeof file === 'string' ? stored.photoPaths : stored.videoPaths).push(path)
    else if (isRefusedFile(error)) refusal ??= error
    else stored.waitingFiles.push(file)
  }
  return { ...stored, refusal }
}

async function uploadOne(
  file: MediaFile,
  { userId, bucket, agencyId, ...media }: MediaForAgency,
): Promise<{ path?: string; error?: string }> {
  const folder = [agencyId, bucket === 'incidents' ? 'incidents' : media.folder].filter(Boolean).join('/')
  // Not every device gives a stored file its name back.
  const name =
    typeof file === 'string'
      ? 'photo.jpg'
      : `video.${file.type === 'video/quicktime' ? 'mov' : file.type.split('/')[1]}`
  if (bucket === 'incidents') return sendEvidence(userId, name, file, folder)
  if (typeof file === 'string') {
    const { paths, errors } = await uploadChatImages([file], userId, folder)
    return { path: paths[0], error: errors[0] }
  }
  const video = new File([file], name, { type: file.type })
  const { videoPaths, errors } = await uploadVideoFiles([video], userId, folder)
  return { path: videoPaths[0], error: errors[0] }
}

/** They go up once their entry is written. */
export async function keepOnDevice(media: WaitingMedia): Promise<void> {
  const [first = ''] = media.files
  const sending = evidenceUnderWay.get(first)
  if (sending) slowUploads.set(media.id, sending)
  waitingMediaStore.put('queue', media)
  if (!(await waitingMediaStore.settle())) {
    waitingMediaStore.put('done', media)
    throw new Error('This device has no room left to keep your photos. Free some space, then try again.')
  }
  window.dispatchEvent(new Event(MEDIA_WAITING_EVENT))
}

function toBlob(file: MediaFile): Blob {
  return typeof file === 'string' ? (decodeDataUrl(file) ?? new Blob()) : file
}
