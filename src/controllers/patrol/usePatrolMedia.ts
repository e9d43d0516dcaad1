import { useEffect, useEffectEvent, useRef } from 'react'
import { MINUTE_MS } from '../../config/constants'
import { createLogger } from '../../config/logger'
import type { MediaFile } from '../../services/media/waitingMediaStore'
import { recordByQueue } from '../../services/patrolEntryService'
import { getBestPosition } from '../../services/positionService'
import { IncidentSeverity, type LogEntry, LogEntryType } from '../../types/log'
import type { EntryEvent, EntryFate, MediaStage } from '../../types/patrolEntry'
import { ShiftEventType } from '../../types/shift'
import type { GeoPoint } from '../../types/site'
import { readTime } from '../../utils/clock'
import { countOf } from '../../utils/countOf'
import { decodeDataUrl } from '../../utils/dataUrl'
import { getErrorMessage } from '../../utils/errors'
import { displayFirstName, isContentFreeAiMessage } from '../../utils/formatters'
import { withTimeout } from '../../utils/withTimeout'
import { useRenewal } from '../useRenewal'
import type { PatrolWork } from './patrolWork'
import { createEntry, useEntryRecorder } from './useEntryRecorder'

const logger = createLogger('GuardView')

const COMMENT_WITHIN_MS = 60_000
const MAX_PLACE_AGE_MS = 5 * MINUTE_MS

type StageListener = (stage: MediaStage) => void

/**
 * Where the officer stands with the camera, sought as it opens and each minute from then on. Nobody waits for it: until it has
 * come, the patrol's last position holds for a moment, for it may be hours old.
 */
function usePhotoPlace(isCameraOpen: boolean, lastLocation: GeoPoint | null): () => GeoPoint | undefined {
  const place = useRef<{ fix: GeoPoint; takenAt: number } | null>(null)
  const isCurrent = (time = 0) => time > readTime() - MAX_PLACE_AGE_MS
  const seek = useEffectEvent(() => {
    getBestPosition().then(
      ({ latitude: lat, longitude: lng, accuracy, timestamp }) => {
        place.current = { fix: { lat, lng, accuracy, timestamp }, takenAt: readTime() }
      },
      (error) => logger.warn('No position for a photo:', error),
    )
  })
  useEffect(() => {
    if (!isCameraOpen) return
    place.current = null
    seek()
  }, [isCameraOpen])
  useRenewal(() => seek(), isCameraOpen)
  return () => {
    if (place.current && isCurrent(place.current.takenAt)) return place.current.fix
    return isCurrent(lastLocation?.timestamp) ? (lastLocation ?? undefined) : undefined
  }
}

/** Photos, videos and the assistant's word on them. */
export function usePatrolMedia(work: PatrolWork) {
  const { user, currentLocation, sheets, askPatrolAgent } = work
  const readPlace = usePhotoPlace(sheets.showCameraModal, currentLocation)
  const { patrol, keep, record, tell, recordChat } = useEntryRecorder(work)
  const folder = `shift-${work.shiftStartTime}`

  /** Rejects, after the officer was told, when the photo could be kept nowhere; the camera then stays open. */
  async function handleImageAnalysis(photo: string, note: string, onStage?: StageListener): Promise<void> {
    onStage?.('uploading')
    const entry = { ...createEntry(LogEntryType.IMAGE, `Image Uploaded: "${note}"`), metadata: { imageCount: 1 } }
    const { photoPaths, waitingFiles, images } = await storeMedia(entry, [photo])
    const [image = photo] = images
    const path = { storagePath: photoPaths[0], ...(waitingFiles.length > 0 && { isUploadPending: true }) }
    if (sheets.isCheckInPhotoFallback && sheets.pendingCheckInLocation) {
      await recordPhotoCheckIn(entry.id, image, path)
      return
    }
    const event = {
      type: ShiftEventType.IMAGE,
      content: `Photo: "${note}"`,
      metadata: { imageCount: 1, guardName: user.name },
    }
    const fate = await recordMedia(entry, { ...path, imageCount: 1 }, { ...path, image }, event)
    if (waitingFiles.length === 0) await comment(fate, [image], note, onStage)
    else void commentLater(entry.id, [image], note)
  }

  /** The same for several photos, and for videos, which come as files or as data URLs. */
  async function handleMultiImageAnalysis(
    photos: string[],
    note: string,
    onStage?: StageListener,
    videoUrls: string[] = [],
    videoFiles: File[] = [],
  ): Promise<void> {
    onStage?.('uploading')
    const videos = videoFiles.length > 0 ? videoFiles : videoUrls.map((url) => decodeDataUrl(url) ?? new Blob())
    const entry = {
      ...createEntry(LogEntryType.IMAGE, `${countMedia(photos.length, videos.length)} Uploaded: "${note}"`),
      metadata: { storagePaths: [], imageCount: photos.length },
    }
    const { photoPaths, videoPaths, waitingFiles, images } = await storeMedia(entry, photos, videos)
    const metadata = {
      storagePaths: photoPaths,
      imageCount: photos.length,
      ...(videoPaths.length > 0 && { videoStoragePaths: videoPaths, videoCount: videoPaths.length }),
      ...(waitingFiles.length > 0 && { isUploadPending: true }),
    }
    const event = {
      type: ShiftEventType.IMAGE,
      content: `${photos.length + videos.length} Media: "${note}"`,
      metadata: { imageCount: photos.length, videoCount: videos.length, guardName: user.name },
    }
    const fate = await recordMedia(entry, metadata, { ...metadata, images }, event)
    if (waitingFiles.length === 0) await comment(fate, images, note, onStage)
    else void commentLater(entry.id, images, note)
  }

  /** Resolves with the assistant's answer on the timeline. */
  async function handleChatSubmit(message: string): Promise<void> {
    void recordChat(`${displayFirstName(user.name)}: ${message}`, currentLocation ?? undefined)
    try {
      const { response, mode } = await askPatrolAgent(message)
      if (mode !== 'primary') logger.warn('The assistant answered in the mode', mode)
      const answer = isContentFreeAiMessage(response) ? 'Copy that. Nothing to report at this time.' : response
      void recordChat(`AI: ${answer}`, currentLocation ?? undefined)
    } catch (error) {
      const reason = getErrorMessage(error, 'Unknown error')
      tell(`Connection error: ${reason}. Please check your network connection and try again.`)
    }
  }

  /** The entry as it is without its files' paths. */
  async function storeMedia(entry: LogEntry, photos: string[], videos: Blob[] = []) {
    const shrinking = Promise.all(photos.map(shrink))
    const location = readPlace()
    const metadata = { ...entry.metadata, userId: user.id, siteId: work.site.id, shiftId: work.shiftId }
    try {
      const { storeEntryMedia } = await import('../../services/patrolMediaService')
      const smaller = shrinking.then((images): MediaFile[] => [...images, ...videos])
      const files = [...photos, ...videos]
      const stored = await storeEntryMedia({ ...entry, location, metadata }, user.id, folder, files, smaller)
      return { ...stored, images: await shrinking }
    } catch (error) {
      const text = `${videos.length > 0 ? 'Video' : 'Photo'} upload failed: ${getErrorMessage(error)}`
      tell(text, { severity: IncidentSeverity.MEDIUM })
      throw error
    }
  }

  /** The device shows its own pictures, the row names the stored ones. */
  function recordMedia(entry: LogEntry, metadata: object, shownMetadata: object, event: EntryEvent) {
    const row: LogEntry = { ...entry, location: readPlace(), metadata: { ...metadata } }
    const shown = { ...entry, metadata: { ...shownMetadata } }
    // The officer has waited for the files already.
    return row.metadata?.isUploadPending
      ? keep(shown, () => recordByQueue(patrol, row, event, 0))
      : record(row, event, shown)
  }

  async function recordPhotoCheckIn(id: string, photoProof: string, path: object): Promise<void> {
    const fix = sheets.pendingCheckInLocation
    if (!fix) return
    const { lat, lng, timestamp, accuracy, distanceToSite } = fix
    const metadata = { isManualCheckIn: true, distanceToSite, lat, lng, ...path, accuracy, accuracyWarning: true }
    const entry = {
      ...createEntry(LogEntryType.SYSTEM, 'Manual Location Check-In (Photo Verified)', timestamp || undefined),
      id,
      location: { lat, lng, timestamp, accuracy },
      metadata,
    }
    await record(entry, undefined, { ...entry, metadata: { ...metadata, photoProof } })
    sheets.setIsCheckInPhotoFallback(false)
    sheets.setPendingCheckInLocation(null)
    sheets.confirmRecorded('Location Status Updated')
  }

  /** Once the files are up, from which the assistant would take the line. After a dead spot nobody waits for its word. */
  async function commentLater(entryId: string, photos: string[], note: string): Promise<void> {
    const { whenUploaded } = await import('../../services/patrolMediaService')
    const areUp = withTimeout(whenUploaded(entryId), COMMENT_WITHIN_MS)
    await areUp.then(
      () => comment('stored', photos, note),
      () => {},
    )
  }

  /** The pictures are safe by now: a failure here ends like a success. */
  async function comment(fate: EntryFate, photos: string[], note: string, onStage?: StageListener): Promise<void> {
    try {
      // Without a connection there is nobody to ask.
      if (photos.length === 0 || fate !== 'stored') return
      const { discussPictures } = await import('./discussPictures')
      const answer = await discussPictures(askPatrolAgent, photos, note, onStage)
      if (answer) await recordChat(`AI: ${answer}`)
    } catch (error) {
      logger.error('Failed to analyse pictures:', error)
      const reason = photos.length === 1 ? '.' : `: ${getErrorMessage(error, 'Unknown error')}`
      tell(`Image analysis failed${reason}`)
    }
  }

  return { handleImageAnalysis, handleMultiImageAnalysis, handleChatSubmit }
}

/** A picture that cannot be made smaller is worth more than none. */
async function shrink(photo: string): Promise<string> {
  try {
    const { compressDataUrl } = await import('../../utils/imageValidation')
    return await compressDataUrl(photo)
  } catch (error) {
    logger.warn('A photo stays as large as it is:', error)
    return photo
  }
}

function countMedia(photoCount: number, videoCount: number): string {
  if (videoCount === 0) return countOf(photoCount, 'Image')
  return photoCount === 0
    ? countOf(videoCount, 'Video')
    : `${countOf(photoCount, 'Image')} + ${countOf(videoCount, 'Video')}`
}
