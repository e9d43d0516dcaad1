import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { createLogger } from '../../../config/logger'
import { useAuth } from '../../../providers/AuthProvider'
import { useToast } from '../../../providers/ToastProvider'
import { ensureCameraPermission } from '../../../services/cameraPermissionService'
import { forgetRestoredSheet, getPhonePhoto, readRestoredSheet } from '../../../services/media/evidenceCamera'
import type { MediaStage } from '../../../types/patrolEntry'
import { countOf } from '../../../utils/countOf'
import { encodeDataUrl } from '../../../utils/dataUrl'
import { wait } from '../../../utils/wait'
import { useCloseThis } from '../useCloseThis'
import { useKeptEntry, useKeptFiles } from '../useKeptEntry'
import { useRemovalUndo } from '../useRemovalUndo'

const logger = createLogger('CameraModal')

export const MAX_CAMERA_ITEMS = 10
const COMPLETE_MS = 800
const CHECK_IN_NOTE = 'Photo verification for manual location check-in (Low GPS Accuracy)'

export type CameraStage = MediaStage | 'idle' | 'complete'
type StageListener = (stage: CameraStage) => void

export interface CameraMediaItem {
  id: string
  /** A photo as a data URL, or the address of a video that was chosen as a file. */
  dataUrl: string
  type: 'image' | 'video'
  file?: File
}

export interface CameraModalProps {
  isOpen: boolean
  onClose: () => void
  /** Takes exactly one photo. Rejects, after the officer was told, when it could not be kept. */
  onAnalysis: (photo: string, note: string, onStage: StageListener) => Promise<void>
  /** Takes several photos, or any videos. */
  onMultiImageAnalysis: (
    photos: string[],
    note: string,
    onStage: StageListener,
    videoUrls?: string[],
    videoFiles?: File[],
  ) => Promise<void>
  /** A photo proves a check-in whose position is too vague. */
  isCheckInFallback?: boolean
}

interface CameraDraft {
  items: CameraMediaItem[]
  note: string
}

export function useCameraEvidence(props: Omit<CameraModalProps, 'isOpen'>) {
  const toast = useToast()
  const userId = useAuth().currentUser?.id ?? ''
  const [restored] = useState(() => readRestoredSheet<CameraDraft>('camera'))
  const [items, setItems] = useState(() => restored?.content.items.map(withAddress) ?? [])
  const [note, setNote, forgetSoon] = useKeptEntry(
    props.isCheckInFallback ? 'checkInPhoto' : 'camera',
    props.isCheckInFallback ? CHECK_IN_NOTE : '',
    restored?.content.note,
  )
  const [stage, setStage] = useState<CameraStage>('idle')
  const newest = useRef(items)
  const offerUndo = useRemovalUndo()
  const closeThis = useCloseThis(props.onClose)
  const forgetFilesSoon = useKeptFiles(props.isCheckInFallback ? 'checkInPhoto' : 'camera', items, (kept) =>
    change((current) => [
      ...kept.filter(({ id }) => !current.some((item) => item.id === id)).map(withAddress),
      ...current,
    ]),
  )

  function change(update: (items: CameraMediaItem[]) => CameraMediaItem[]) {
    const next = update(newest.current).slice(0, MAX_CAMERA_ITEMS)
    releaseVideos(newest.current.filter((item) => !next.includes(item)))
    newest.current = next
    setItems(next)
  }

  function addPhoto(dataUrl: string | undefined) {
    if (dataUrl) change((current) => [...current, { id: crypto.randomUUID(), type: 'image', dataUrl }])
  }

  const begin = useEffectEvent(() => {
    forgetRestoredSheet()
    addPhoto(restored?.photo)
  })
  useEffect(() => {
    begin()
    return () => releaseVideos(newest.current)
  }, [])

  async function takePhoto(source: 'camera' | 'gallery'): Promise<void> {
    if (source === 'camera' && !(await ensureCameraPermission()).granted) {
      logger.warn('Native camera permission denied')
      toast.error('Camera Access Denied', 'Camera permission is required to capture evidence.')
      return
    }
    try {
      addPhoto(await getPhonePhoto(source, userId, 'camera', { items: newest.current, note }))
    } catch (error) {
      logger.error(source === 'camera' ? 'Native camera error:' : 'Gallery picker error:', error)
    }
  }

  async function addFiles(files: File[]): Promise<void> {
    const free = MAX_CAMERA_ITEMS - newest.current.length
    if (files.length > free) {
      toast.warning('Limit Reached', `Maximum ${MAX_CAMERA_ITEMS} files allowed. ${files.length - free} left out.`)
    }
    const added = await Promise.all(
      files.slice(0, free).map((file) =>
        readFile(file).catch((error) => {
          logger.error('A photo could not be read:', error)
          toast.error('Photo Not Added', `${file.name} could not be read.`)
          return []
        }),
      ),
    )
    change((current) => [...current, ...added.flat()])
  }

  function drop(isDropped: (item: CameraMediaItem) => boolean) {
    const dropped = newest.current.filter(isDropped)
    change((current) => current.filter((item) => !dropped.includes(item)))
    // Behind those taken since, of which none may fall out.
    offerUndo(`${countOf(dropped.length, 'file')} removed`, () =>
      change((current) => [...current, ...dropped.map(withAddress)]),
    )
  }

  async function submitCameraEvidence(): Promise<void> {
    if (items.length === 0 || !note || stage !== 'idle') return
    setStage('uploading')
    forgetSoon()
    forgetFilesSoon()
    try {
      await handOver(props, items, note, setStage)
      setStage('complete')
      await wait(COMPLETE_MS)
      closeThis()
    } catch (error) {
      // The officer was told; everything stays for another try.
      logger.error('The evidence was not recorded:', error)
    } finally {
      setStage('idle')
    }
  }

  return {
    items,
    note,
    setNote,
    stage,
    takePhoto,
    addFiles,
    remove: (id: string) => drop((item) => item.id === id),
    clear: () => drop(() => true),
    submitCameraEvidence,
  }
}

async function readFile(file: File): Promise<CameraMediaItem> {
  const id = crypto.randomUUID()
  if (file.type.startsWith('video/')) return { id, type: 'video', dataUrl: URL.createObjectURL(file), file }
  return { id, type: 'image', dataUrl: await encodeDataUrl(file) }
}

async function handOver(
  { onAnalysis, onMultiImageAnalysis }: Omit<CameraModalProps, 'isOpen'>,
  items: CameraMediaItem[],
  note: string,
  onStage: StageListener,
): Promise<void> {
  const photos = items.filter(({ type }) => type === 'image').map(({ dataUrl }) => dataUrl)
  const videos = items.filter(({ type }) => type === 'video')
  const [first] = photos
  if (first && photos.length === 1 && videos.length === 0) return onAnalysis(first, note, onStage)
  if (videos.length === 0) return onMultiImageAnalysis(photos, note, onStage)
  const videoUrls = videos.map(({ dataUrl }) => dataUrl)
  const files = videos.flatMap(({ file }) => file ?? [])
  return onMultiImageAnalysis(photos, note, onStage, videoUrls, files.length > 0 ? files : undefined)
}

/** The address of a video ends with the page that made it. */
function withAddress(item: CameraMediaItem): CameraMediaItem {
  return item.file ? { ...item, dataUrl: URL.createObjectURL(item.file) } : item
}

function releaseVideos(items: CameraMediaItem[]): void {
  for (const { dataUrl } of items) if (dataUrl.startsWith('blob:')) URL.revokeObjectURL(dataUrl)
}
