import { useEffect, useEffectEvent, useState } from 'react'
import { useAction } from '../../../controllers/useAction'
import { useToast } from '../../../providers/ToastProvider'
import { saveReportFile } from '../../../services/reports/reportDownload'
import type { Checkpoint } from '../../../types/site'
import { decodeDataUrl } from '../../../utils/dataUrl'
import { isNativeApp } from '../../../utils/deviceDetection'
import { buildScanLink, drawQrCode } from './checkpointCode'
import { buildLabelPage, openPrintPage, QR_PRINT_SIZES, type QrPrintSize, type QrResizeMessage } from './printPages'

const SCREEN_WIDTH_PX = 600
/** Time for the image to be laid out. */
const PRINT_DELAY_MS = 300
const FAILURE = { title: 'QR Code Unavailable' }

interface CheckpointLabelInputs {
  siteId: string | undefined
  siteName: string
  /** A label page that is still open may ask for another size. */
  findCheckpoint: (id: string) => Checkpoint | undefined
}

/** Shows, prints and saves the codes of a site's checkpoints. */
export function useCheckpointLabels({ siteId, siteName, findCheckpoint }: CheckpointLabelInputs) {
  const [shown, setShown] = useState<{ checkpoint: Checkpoint; image: string } | null>(null)
  const saveCode = useCodeSaving()

  const show = useAction(async (checkpoint: Checkpoint) => {
    setShown({ checkpoint, image: drawQrCode(buildScanLink(checkpoint, siteId), SCREEN_WIDTH_PX) })
  }, FAILURE)

  const print = useAction(async (checkpoint: Checkpoint, size: QrPrintSize = 'medium') => {
    const image = drawQrCode(buildScanLink(checkpoint, siteId), QR_PRINT_SIZES[size].widthPx)
    if (isNativeApp()) return saveCode(checkpoint, image)
    const html = buildLabelPage({ checkpoint, siteName, image, size })
    const page = openPrintPage(html, `label-${checkpoint.id}`, PRINT_DELAY_MS)
    page.document.querySelector('select')?.addEventListener('change', ({ target }) => {
      const message: QrResizeMessage = {
        type: 'qr-resize',
        size: (target as HTMLSelectElement).value as QrPrintSize,
        cpId: checkpoint.id,
      }
      window.postMessage(message, window.location.origin)
    })
  }, FAILURE)

  const answer = useEffectEvent(({ origin, data }: MessageEvent<Partial<QrResizeMessage> | null>) => {
    if (origin !== window.location.origin || data?.type !== 'qr-resize') return
    if (!data.size || !Object.hasOwn(QR_PRINT_SIZES, data.size)) return
    const checkpoint = findCheckpoint(data.cpId ?? '')
    if (checkpoint) void print.run(checkpoint, data.size)
  })
  useEffect(() => {
    window.addEventListener('message', answer)
    return () => window.removeEventListener('message', answer)
  }, [])

  return { shown, show: show.run, print: print.run, close: () => setShown(null) }
}

/** Saves a code as "QR-Main-Lobby-600px.png". The phone shell, which cannot print, gets it instead of a printed page. */
export function useCodeSaving() {
  const toast = useToast()
  return async (checkpoint: Checkpoint, image: string, suffix = ''): Promise<void> => {
    const filename = `QR-${checkpoint.name.replace(/\s+/g, '-')}${suffix}.png`
    const content = decodeDataUrl(image) ?? image
    const { mode, locationLabel } = await saveReportFile({ filename, mimeType: 'image/png', content })
    if (mode === 'native') toast.success('QR Code Saved', `Share or print it from ${locationLabel}.`)
  }
}
