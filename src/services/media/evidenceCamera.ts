/** The phone's own camera and photo library. Android may end the app behind them, so what the sheet held is kept. */
import { createLogger } from '../../config/logger'
import { isNativeApp } from '../../utils/deviceDetection'
import { getErrorMessage } from '../../utils/errors'
import { OfflineStore } from '../offline/offlineStore'

const logger = createLogger('EvidenceCamera')

export type PhotoSheet = 'incident' | 'camera'

interface SheetDraft {
  /** The owner's user id: one person has one sheet open. */
  id: string
  timestamp: number
  sheet: PhotoSheet
  content: unknown
  /** A data URL. */
  photo?: string
}

const drafts = new OfflineStore<SheetDraft>('tq_photo_sheet')
let restored: SheetDraft | null = null

/** Resolves to a data URL. Rejects also when the person cancels; the message then says "cancelled". */
export async function getPhonePhoto(
  source: 'camera' | 'gallery',
  userId: string,
  sheet: PhotoSheet,
  content: unknown,
): Promise<string | undefined> {
  const { Camera, CameraDirection, CameraResultType, CameraSource } = await import('@capacitor/camera')
  const draft = { id: userId, timestamp: Date.now(), sheet, content }
  drafts.put('queue', draft)
  await drafts.settle()
  const shared = { quality: 90, allowEditing: false, resultType: CameraResultType.DataUrl }
  const options =
    source === 'gallery'
      ? { ...shared, source: CameraSource.Photos }
      : {
          ...shared,
          source: CameraSource.Camera,
          direction: CameraDirection.Rear,
          saveToGallery: false,
          correctOrientation: true,
        }
  try {
    return (await Camera.getPhoto(options)).dataUrl
  } finally {
    drafts.put('done', draft)
  }
}

/** Reports the sheet whose photo came back only after the app was started anew: it has to be opened again. */
export function watchRestoredPhotos(userId: string, onRestored: (sheet: PhotoSheet) => void): () => void {
  if (!isNativeApp()) return () => {}
  let isWatching = true
  const listening = import('@capacitor/app').then(({ App }) =>
    App.addListener('appRestoredResult', async ({ pluginId, data, error }) => {
      if (pluginId !== 'Camera') return
      if (error) logger.warn('The camera gave no photo:', getErrorMessage(error))
      await drafts.read((records) => {
        const draft = records.get(userId)?.action
        if (!draft || !isWatching) return
        restored = { ...draft, photo: data?.dataUrl }
        drafts.put('done', draft)
        onRestored(draft.sheet)
      })
    }),
  )
  return () => {
    isWatching = false
    void listening.then((listener) => listener.remove())
  }
}

/** What the sheet held when the app was ended, and the photo taken since. */
export function readRestoredSheet<Content>(sheet: PhotoSheet): { content: Content; photo?: string } | null {
  return restored?.sheet === sheet ? (restored as { content: Content; photo?: string }) : null
}

export function forgetRestoredSheet(): void {
  restored = null
}
