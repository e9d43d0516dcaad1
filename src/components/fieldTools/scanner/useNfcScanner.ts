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
import type { Checkpoint } from '../../../types/site'
import { isNativeApp } from '../../../utils/deviceDetection'
import type { ScannerProps } from './scannerProps'

type NfcScan =
  | { state: 'initializing' | 'ready' | 'scanning' | 'web-block' | 'unsupported' | 'disabled' }
  | { state: 'error'; message: string }
  | {
      state: 'success'
      checkpoint: Checkpoint
      tagUid: string
      isUidVerified?: boolean
      verification: ScanVerification
    }

export type NfcScannerState = ReturnType<typeof useNfcScanner>

/** Reads a tag, shows whose it is, and hands the scan over once confirmed. */
export function useNfcScanner(isActive: boolean, props: ScannerProps) {
  const { checkpoints, currentLocation, onScanComplete, onClose } = props
  const toast = useToast()
  const [scan, setScan] = useState<NfcScan>({ state: 'initializing' })
  const [isConfirming, setIsConfirming] = useState(false)

  // A tag may be read much later than it was asked for: what counts is the site and the fix of that moment.
  const judge = useEffectEvent(({ checkpointId, tagUid }: NfcScanResult): NfcScan => {
    const checkpoint = checkpoints.find(({ id }) => id === checkpointId)
    if (!checkpoint) return { state: 'error', message: 'This NFC tag is not assigned to your current site.' }
    const storedUid = normalizeTagUid(checkpoint.nfcTagUid)
    const isUidVerified = storedUid ? storedUid === normalizeTagUid(tagUid) : undefined
    // The tag itself proves the place; a distance only warns.
    const verification = { ...verifyScan(checkpoint, currentLocation, NFC_SCAN_RADIUS_M), verified: true }
    return { state: 'success', checkpoint, tagUid, isUidVerified, verification }
  })
  const [attempt, setAttempt] = useState(0)

  useEffect(() => {
    if (!isActive) return
    let hasEnded = false
    const show = (next: NfcScan) => !hasEnded && setScan(next)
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

  async function confirm() {
    if (scan.state !== 'success' || isConfirming) return
    setIsConfirming(true)
    const { checkpoint, tagUid, isUidVerified } = scan
    const { verification, positionValidation } = hasUsableCheckpointLocation(checkpoint.location)
      ? await vetScan(checkpoint, scan.verification, currentLocation)
      : { verification: scan.verification }
    // The patrol tells the officer when a scan does not count.
    onScanComplete(checkpoint.id, verification, {
      scanMethod: 'NFC',
      nfcTagUid: tagUid,
      ...(isUidVerified !== undefined && { nfcUidVerified: isUidVerified }),
      ...(positionValidation && { positionValidation }),
    }).catch(() => {})
    onClose()
  }

  return {
    scan,
    isConfirming,
    confirm: () => void confirm(),
    retry: () => setAttempt(attempt + 1),
    openSettings: () => void openNfcSettings().catch(() => toast.error('NFC Settings', 'Could not open settings.')),
  }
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
