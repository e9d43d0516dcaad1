import { useEffect, useEffectEvent, useState } from 'react'
import { useToast } from '../../../providers/ToastProvider'
import {
  hasUsableCheckpointLocation,
  NFC_SCAN_RADIUS_M,
  verifyScan,
  vetScan,
} from '../../../services/checkpointScanService'
import {
  getNfcAvailability,
  isNfcPlatform,
  NfcError,
  type NfcScanResult,
  openNfcSettings,
  scanCheckpointTag,
  stopNfcSession,
} from '../../../services/nfcService'
import type { ScanVerification } from '../../../types/patrolEntry'
import type { Checkpoint, GeoPoint } from '../../../types/site'
import { isNativeApp } from '../../../utils/deviceDetection'
import type { ScanWork } from './scannerProps'

type NfcScan =
  | { state: 'initializing' | 'ready' | 'scanning' | 'web-block' | 'unsupported' | 'disabled' }
  | { state: 'error'; message: string }
  | {
      state: 'success'
      checkpoint: Checkpoint
      tagUid: string
      isUidVerified?: boolean
    }

export type NfcScannerState = ReturnType<typeof useNfcScanner>

/** Reads a tag, shows whose it is, and hands the scan over once confirmed. */
export function useNfcScanner(isActive: boolean, props: ScanWork) {
  const { checkpoints, position, onScanComplete, onClose } = props
  const toast = useToast()
  const [read, setRead] = useState<NfcScan>({ state: 'initializing' })
  const [isConfirming, setIsConfirming] = useState(false)

  // A tag may be read much later than it was asked for: what counts is the site of that moment.
  const judge = useEffectEvent(({ checkpointId, tagUid }: NfcScanResult): NfcScan => {
    const checkpoint = checkpoints.find(({ id }) => id === checkpointId)
    if (!checkpoint) return { state: 'error', message: 'This NFC tag is not assigned to your current site.' }
    const storedUid = normalizeTagUid(checkpoint.nfcTagUid)
    const isUidVerified = storedUid ? storedUid === normalizeTagUid(tagUid) : undefined
    return { state: 'success', checkpoint, tagUid, isUidVerified }
  })
  const [attempt, setAttempt] = useState(0)

  useEffect(() => {
    if (!isActive) return
    let hasEnded = false
    const show = (next: NfcScan) => !hasEnded && setRead(next)
    const read = async () => {
      const obstacle = attempt === 0 ? await findObstacle() : null
      if (hasEnded) return
      if (obstacle) return show({ state: obstacle })
      show({ state: 'scanning' })
      const result = await scanCheckpointTag()
      if (!hasEnded) show(judge(result))
    }
    read().catch((error) => show({ state: 'error', message: describeNfcFailure(error) }))
    return () => {
      hasEnded = true
      void stopNfcSession()
    }
  }, [isActive, attempt])

  // Anew with each drawing: the position may come after the tag.
  const scan = read.state === 'success' ? { ...read, verification: judgePlace(read.checkpoint, position.fix) } : read

  async function confirm() {
    if (scan.state !== 'success' || isConfirming) return
    setIsConfirming(true)
    const { checkpoint, tagUid, isUidVerified } = scan
    const { fix } = position
    const { verification, positionValidation } = hasUsableCheckpointLocation(checkpoint.location)
      ? await vetScan(checkpoint, scan.verification, fix)
      : { verification: scan.verification }
    // The patrol tells the officer when a scan does not count.
    const details = {
      scanMethod: 'NFC',
      nfcTagUid: tagUid,
      ...(isUidVerified !== undefined && { nfcUidVerified: isUidVerified }),
      ...(positionValidation && { positionValidation }),
    }
    onScanComplete(checkpoint.id, verification, details, fix).catch(() => {})
    onClose()
  }

  return {
    scan,
    isConfirming,
    confirm: () => void confirm(),
    retry() {
      setAttempt(attempt + 1)
      position.retake()
    },
    openSettings: () => void openNfcSettings().catch(() => toast.error('NFC Settings', 'Could not open settings.')),
  }
}

/** The tag itself proves the place; a distance only warns. */
function judgePlace(checkpoint: Checkpoint, fix: GeoPoint | null): ScanVerification {
  return { ...verifyScan(checkpoint, fix, NFC_SCAN_RADIUS_M), verified: true }
}

async function findObstacle(): Promise<'web-block' | 'unsupported' | 'disabled' | null> {
  if (!isNfcPlatform()) return isNativeApp() ? 'unsupported' : 'web-block'
  const availability = await getNfcAvailability()
  if (availability === 'ready') return null
  return availability === 'disabled' ? 'disabled' : 'unsupported'
}

function describeNfcFailure(error: unknown): string {
  const code = error instanceof NfcError && error.code
  if (code === 'INVALID_TAG') return 'This tag is not a Tarvoxen Quarn checkpoint.'
  if (code === 'SCAN_TIMEOUT') return 'No NFC tag detected. Hold your device closer and retry.'
  return 'Could not read NFC tag. Try again.'
}

/** Stored ones may have separators or small letters. */
function normalizeTagUid(uid = ''): string {
  return uid.replace(/[^\da-f]/gi, '').toUpperCase()
}
