import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { createLogger } from '../../../config/logger'
import { useToast } from '../../../providers/ToastProvider'
import { ensureCameraPermission } from '../../../services/cameraPermissionService'
import { forgetRestoredSheet, getPhonePhoto } from '../../../services/evidenceCamera'
import { uploadEvidence } from '../../../services/patrolMediaService'
import { deleteFile } from '../../../services/storageService'
import { decodeDataUrl, encodeDataUrl } from '../../../utils/dataUrl'
import { getErrorMessage } from '../../../utils/errors'
import { compressDataUrl, compressImageFile } from '../../../utils/imageValidation'

const logger = createLogger('IncidentModal')

export const MAX_INCIDENT_EVIDENCE = 5

export interface IncidentEvidence {
  id: string
  type: 'photo' | 'video'
  /** Where it lies in the bucket; null while it waits for a network. */
  path: string | null
  /** What waits: a photo as a data URL, a video as a file. */
  file?: string | Blob
}

interface RestoredEvidence {
  content: { evidence: IncidentEvidence[] }
  photo?: string
}

/** Photos and videos of a report: each goes up at once, or with the report when there is no network. */
export function useIncidentEvidence(userId: string, restored: RestoredEvidence | null, getDraft: () => object) {
  const toast = useToast()
  const [evidence, setEvidence] = useState(restored?.content.evidence ?? [])
  const [isUploading, setIsUploading] = useState(false)
  const newest = useRef(evidence)

  function change(update: (evidence: IncidentEvidence[]) => IncidentEvidence[]) {
    newest.current = update(newest.current)
    setEvidence(newest.current)
  }

  const addRestoredPhoto = useEffectEvent(() => {
    forgetRestoredSheet()
    void addPhoto('camera', restored?.photo)
  })
  useEffect(() => addRestoredPhoto(), [])

  function countFreePlaces(): number {
    const free = MAX_INCIDENT_EVIDENCE - newest.current.length
    if (free <= 0) toast.warning('Limit Reached', `Maximum ${MAX_INCIDENT_EVIDENCE} evidence files allowed.`)
    return free
  }

  async function captureEvidencePhoto(): Promise<void> {
    if (countFreePlaces() <= 0) return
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
    if (countFreePlaces() <= 0) return
    try {
      await addPhoto('gallery', await askPhone('gallery'))
    } catch (error) {
      logger.error('Gallery picker error:', error)
    }
  }

  function askPhone(source: 'camera' | 'gallery') {
    return getPhonePhoto(source, userId, 'incident', { ...getDraft(), evidence: newest.current })
  }

  /** Never rejects. */
  async function addPhoto(source: 'camera' | 'gallery', photo: string | undefined): Promise<void> {
    if (!photo) return
    setIsUploading(true)
    try {
      // A photo that cannot be made smaller is worth more than none.
      const small = await compressDataUrl(photo).catch(() => photo)
      const path = await uploadEvidence(userId, `${source}.jpg`, decodeDataUrl(small) ?? new Blob())
      change((current) => [...current, createEvidence('photo', path, small)])
    } catch (error) {
      logger.error(source === 'camera' ? 'Native camera upload failed' : 'Gallery upload failed', error)
      toast.error('Upload Failed', 'Failed to upload photo.')
    } finally {
      setIsUploading(false)
    }
  }

  async function uploadEvidenceFiles(files: File[]): Promise<void> {
    if (files.length === 0) return
    const free = countFreePlaces()
    if (free <= 0) return
    setIsUploading(true)
    const added: IncidentEvidence[] = []
    for (const file of files.slice(0, free)) {
      try {
        added.push(await storeFile(userId, file))
      } catch (error) {
        logger.error('Upload failed for', file.name, error)
        toast.error('Upload Failed', `Failed to upload ${file.name}`)
      }
    }
    change((current) => [...current, ...added])
    setIsUploading(false)
  }

  function removeEvidence({ id, type, path }: IncidentEvidence): void {
    change((current) => current.filter((item) => item.id !== id))
    if (!path) return
    const name = type === 'photo' ? 'file' : 'video file'
    deleteFile('incidents', path).then(
      ({ error }) => error && logger.error(`Failed to delete ${name}:`, error.message),
      (error) => logger.error(`Unexpected error deleting ${type}:`, error),
    )
  }

  return {
    evidence,
    isUploading,
    captureEvidencePhoto,
    pickEvidenceFromGallery,
    uploadEvidenceFiles,
    removeEvidence,
  }
}

async function storeFile(userId: string, file: File): Promise<IncidentEvidence> {
  const name = file.name.replace(/[^a-zA-Z0-9.]/g, '_')
  if (file.type.startsWith('video/')) return createEvidence('video', await uploadEvidence(userId, name, file), file)
  const small = await compressImageFile(file).catch((error) => {
    // Not every browser reads the photos of other phones; the backend keeps them all the same.
    if (/hei[cf]$/i.test(file.type)) return file
    throw error
  })
  const path = await uploadEvidence(userId, name, small)
  return createEvidence('photo', path, path ? '' : await encodeDataUrl(small))
}

function createEvidence(type: IncidentEvidence['type'], path: string | null, file: string | Blob): IncidentEvidence {
  return { id: crypto.randomUUID(), type, path, ...(!path && { file }) }
}
