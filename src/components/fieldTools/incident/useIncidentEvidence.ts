import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { createLogger } from '../../../config/logger'
import { BUCKET_CONFIG } from '../../../config/storageBuckets'
import { useToast } from '../../../providers/ToastProvider'
import { ensureCameraPermission } from '../../../services/cameraPermissionService'
import { forgetRestoredSheet, getPhonePhoto } from '../../../services/media/evidenceCamera'
import { uploadEvidence } from '../../../services/patrolMediaService'
import { deleteFile } from '../../../services/storageService'
import { decodeDataUrl, encodeDataUrl } from '../../../utils/dataUrl'
import { getErrorMessage } from '../../../utils/errors'
import { compressDataUrl, compressImageFile } from '../../../utils/imageValidation'
import { validateStoredFile } from '../../../utils/storageRules'
import { useKeptFiles } from '../useKeptEntry'
import { useRemovalUndo } from '../useRemovalUndo'

const logger = createLogger('IncidentModal')

export const MAX_INCIDENT_EVIDENCE = 5

export interface IncidentEvidence {
  id: string
  type: 'photo' | 'video'
  /** Where it lies in the bucket; null until it is up. */
  path: string | null
  /** A photo as a data URL, or a video. */
  file?: string | Blob
}

interface RestoredEvidence {
  content: { evidence: IncidentEvidence[] }
  photo?: string
}

/** Photos and videos of a report: they go up while it is written, and what is not up by then goes with it. */
export function useIncidentEvidence(userId: string, restored: RestoredEvidence | null, getDraft: () => object) {
  const toast = useToast()
  const [evidence, setEvidence] = useState(restored?.content.evidence ?? [])
  const newest = useRef(evidence)
  const preparing = useRef<Promise<unknown>>(Promise.resolve())
  const [preparingCount, setPreparingCount] = useState(0)
  /** One after another: together they would only share a slow line. */
  const uploading = useRef<Promise<unknown>>(Promise.resolve())
  const isHandedOver = useRef(false)
  const offerUndo = useRemovalUndo()

  function change(update: (evidence: IncidentEvidence[]) => IncidentEvidence[]) {
    newest.current = update(newest.current)
    setEvidence(newest.current)
  }

  /** Of a page that has ended, perhaps just as the report went out: their files may belong to that. */
  const earlierPaths = useRef(new Set<string | null>())
  const forgetFilesSoon = useKeptFiles('incident', evidence, (kept) => {
    earlierPaths.current = new Set(kept.map(({ path }) => path))
    change((current) => [...kept.filter(({ id }) => !current.some((item) => item.id === id)), ...current])
  })

  const addRestoredPhoto = useEffectEvent(() => {
    forgetRestoredSheet()
    void addPhoto('camera', restored?.photo)
  })
  useEffect(() => addRestoredPhoto(), [])

  function countFreePlaces(wanted = 1): number {
    const free = Math.max(0, MAX_INCIDENT_EVIDENCE - newest.current.length)
    if (free < wanted) {
      const leftOut = wanted > 1 ? ` ${wanted - free} left out.` : ''
      toast.warning('Limit Reached', `Maximum ${MAX_INCIDENT_EVIDENCE} evidence files allowed.${leftOut}`)
    }
    return free
  }

  async function captureEvidencePhoto(): Promise<void> {
    if (countFreePlaces() === 0) return
    const { granted } = await ensureCameraPermission()
    if (!granted) {
      toast.error('Camera Access Denied', 'Camera permission is required to capture evidence.')
      return
    }
    try {
      await addPhoto('camera', await askPhone('camera'))
    } catch (error) {
      logger.error('Native camera error:', error)
      if (getErrorMessage(error).includes('cancelled')) return
      toast.error('Camera Error', 'Failed to capture photo. Please try again.')
    }
  }

  async function pickEvidenceFromGallery(): Promise<void> {
    if (countFreePlaces() === 0) return
    try {
      await addPhoto('gallery', await askPhone('gallery'))
    } catch (error) {
      logger.error('Gallery picker error:', error)
    }
  }

  function askPhone(source: 'camera' | 'gallery') {
    return getPhonePhoto(source, userId, 'incident', { ...getDraft(), evidence: newest.current })
  }

  async function addPhoto(source: 'camera' | 'gallery', photo: string | undefined): Promise<void> {
    // A photo that cannot be made smaller is worth more than none.
    if (photo) await prepare(() => add(`${source}.jpg`, 'photo', () => compressDataUrl(photo).catch(() => photo)))
  }

  async function uploadEvidenceFiles(files: File[]): Promise<void> {
    if (files.length === 0) return
    const free = countFreePlaces(files.length)
    await prepare(async () => {
      for (const file of files.slice(0, free)) {
        const isVideo = file.type.startsWith('video/')
        await add(file.name, isVideo ? 'video' : 'photo', async () =>
          isVideo ? file : encodeDataUrl(await shrink(file)),
        )
      }
    })
  }

  async function prepare(work: () => Promise<void>): Promise<void> {
    setPreparingCount((count) => count + 1)
    const done = work()
    preparing.current = Promise.all([preparing.current, done])
    await done
    setPreparingCount((count) => count - 1)
  }

  /** Never rejects. */
  async function add(name: string, type: IncidentEvidence['type'], read: () => Promise<string | Blob>): Promise<void> {
    try {
      const file = await read()
      const content = typeof file === 'string' ? (decodeDataUrl(file) ?? new Blob()) : file
      if (type === 'video' && content.size > BUCKET_CONFIG.incidents.maxSizeBytes) {
        // Else it would pass for trouble with the line, and be tried again and again.
        toast.warning(
          'Video Too Large',
          'A video may have 100 MB. Many phones fill that in a minute: add shorter ones.',
        )
      }
      const refusal = validateStoredFile('incidents', content)
      if (refusal) throw new Error(refusal)
      const item: IncidentEvidence = { id: crypto.randomUUID(), type, path: null, file }
      change((current) => [...current, item])
      uploading.current = uploading.current.then(() => upload(item, name))
    } catch (error) {
      tellRefusal(name, error)
    }
  }

  async function upload({ id, file }: IncidentEvidence, name: string): Promise<void> {
    const isWanted = () => newest.current.some((item) => item.id === id)
    if (!file || !isWanted() || isHandedOver.current) return
    try {
      const path = await uploadEvidence(userId, name.replace(/[^a-zA-Z0-9.]/g, '_'), file)
      if (!path) return
      if (isWanted()) change((current) => current.map((item) => (item.id === id ? { ...item, path } : item)))
      else deleteStored(path)
    } catch (error) {
      change((current) => current.filter((item) => item.id !== id))
      tellRefusal(name, error)
    }
  }

  function tellRefusal(name: string, error: unknown): void {
    logger.error('Upload failed for', name, error)
    toast.error('Upload Failed', `Failed to upload ${name}`)
  }

  function removeEvidence(removed: IncidentEvidence): void {
    const { id, type, path } = removed
    change((current) => current.filter((item) => item.id !== id))
    if (path && !earlierPaths.current.has(path)) deleteStored(path)
    // Its stored file is gone: it goes with the report.
    offerUndo(`${type === 'photo' ? 'Photo' : 'Video'} removed`, () =>
      change((current) => [...current, { ...removed, path: null }]),
    )
  }

  /** For the report, which brings along what is not up yet. */
  async function handOver(): Promise<IncidentEvidence[]> {
    await preparing.current
    isHandedOver.current = true
    forgetFilesSoon()
    return newest.current
  }

  return {
    evidence,
    isPreparing: preparingCount > 0,
    captureEvidencePhoto,
    pickEvidenceFromGallery,
    uploadEvidenceFiles,
    removeEvidence,
    handOver,
  }
}

function deleteStored(path: string): void {
  deleteFile('incidents', path).then(
    ({ error }) => error && logger.error('Failed to delete evidence:', error.message),
    (error) => logger.error('Unexpected error deleting evidence:', error),
  )
}

async function shrink(file: File): Promise<Blob> {
  return compressImageFile(file).catch((error) => {
    // Not every browser reads the photos of other phones; the backend keeps them all the same.
    if (/hei[cf]$/i.test(file.type)) return file
    throw error
  })
}
