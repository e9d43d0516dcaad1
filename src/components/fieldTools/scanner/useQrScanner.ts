import { useEffect, useEffectEvent, useState } from 'react'
import { createLogger } from '../../../config/logger'
import { useRearCamera } from '../../../controllers/useRearCamera'
import { useToast } from '../../../providers/ToastProvider'
import { QR_SCAN_RADIUS_M, verifyScan, vetScan } from '../../../services/checkpointScanService'
import { playErrorCue, playSuccessCue, vibrateAttention } from '../../../services/haptics'
import { CameraRefusedError } from '../../../services/media/cameraStream'
import type { ScanVerification } from '../../../types/patrolEntry'
import type { Checkpoint, GeoPoint } from '../../../types/site'
import { parseCheckpointQr } from '../../../utils/checkpointCodes'
import { readTime } from '../../../utils/clock'
import { parseUrl } from '../../../utils/parseUrl'
import { QrReader } from '../../../utils/qrReader'
import { wait } from '../../../utils/wait'
import type { ScanWork } from './scannerProps'

const logger = createLogger('ScannerModal')

const RETRY_READER_MS = 1000

interface QrScan {
  /** What the code names, also when it is none of the site's. */
  checkpoint: Checkpoint
  /** Why the code does not count, wherever it was scanned. */
  refusal?: string
  scannedAt: number
}

export type QrScannerState = ReturnType<typeof useQrScanner>

/** Runs the camera until a code is read; what it names is then shown, and handed over once confirmed. */
export function useQrScanner(isActive: boolean, props: ScanWork) {
  const { checkpoints, position, onScanComplete, onClose } = props
  const toast = useToast()
  const [video, setVideo] = useState<HTMLVideoElement | null>(null)
  const [read, setRead] = useState<QrScan | null>(null)
  const [isConfirming, setIsConfirming] = useState(false)

  const camera = useRearCamera(video, (error) => {
    logger.error('Scanner Error:', error)
    const message =
      error instanceof CameraRefusedError
        ? 'Camera permission is required to scan QR checkpoints.'
        : 'Unable to access camera. Please check permissions.'
    toast.error('Camera Access Denied', message)
    onClose()
  })
  useCodes(isActive, camera.isReady ? video : null, (code) => {
    vibrateAttention()
    setRead({ ...findCheckpoint(code), scannedAt: readTime() })
  })

  function findCheckpoint(code: string): Omit<QrScan, 'scannedAt'> {
    const { isValid, checkpointId = code, reason } = parseCheckpointQr(code)
    if (!isValid) {
      logger.warn('QR code rejected:', reason)
      playErrorCue()
      return { checkpoint: { id: code, name: 'Unknown Checkpoint' }, refusal: reason ?? 'Invalid QR code' }
    }
    const checkpoint = checkpoints.find(({ id }) => id === checkpointId || id === code)
    if (checkpoint) return { checkpoint }
    logger.warn('Checkpoint not found for ID:', checkpointId)
    const name = parseUrl(code)?.searchParams.get('name') || checkpointId
    const refusal = 'This checkpoint is not assigned to your current site'
    // One that was deleted and made anew has another code. Another site may have one of that name, too.
    const isReplaced = checkpoints.some((checkpoint) => checkpoint.name === name)
    return {
      checkpoint: { id: checkpointId, name },
      refusal: isReplaced
        ? `${refusal}. If you are at the right place, this code is an old one: ask the office to print it anew.`
        : refusal,
    }
  }

  // Anew with each drawing: the position may come after the code.
  const scan = read && { ...read, verification: judge(read, position.fix) }

  async function confirm() {
    if (!scan?.verification.verified || isConfirming) return
    setIsConfirming(true)
    const { checkpoint } = scan
    const { fix } = position
    const { verification, positionValidation } = await vetScan(checkpoint, scan.verification, fix)
    playSuccessCue()
    // The patrol tells the officer when a scan does not count.
    const details = { scanMethod: 'QR', ...(positionValidation && { positionValidation }) }
    onScanComplete(checkpoint.id, verification, details, fix).catch(() => {})
    onClose()
  }

  function retry() {
    setRead(null)
    position.retake()
  }

  return { setVideo, camera, scan, isConfirming, confirm: () => void confirm(), retry }
}

function judge({ checkpoint, refusal }: QrScan, fix: GeoPoint | null): ScanVerification {
  if (refusal === undefined) return verifyScan(checkpoint, fix, QR_SCAN_RADIUS_M)
  return { verified: false, distanceMeters: -1, gpsAccuracy: null, withinRange: false, message: refusal }
}

/** Reads the pictures of a running camera one after the other, up to the first code. */
function useCodes(isActive: boolean, video: HTMLVideoElement | null, onCode: (code: string) => void) {
  const [reader, setReader] = useState<QrReader | null>(null)
  const report = useEffectEvent(onCode)

  // Before the camera runs: its code loads meanwhile.
  useEffect(() => {
    if (isActive) setReader(new QrReader())
  }, [isActive])

  useEffect(() => {
    if (!video || !reader) return
    let hasEnded = false
    const read = async () => {
      while (!hasEnded) {
        const code = await reader.read(video).catch(async (error) => {
          if (!hasEnded) logger.warn('A picture could not be read:', error)
          await wait(RETRY_READER_MS)
          return null
        })
        if (code && !hasEnded) return report(code)
        await new Promise(requestAnimationFrame)
      }
    }
    void read()
    return () => {
      hasEnded = true
    }
  }, [video, reader])
}
