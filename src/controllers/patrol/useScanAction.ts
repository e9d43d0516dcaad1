import { useEffect, useEffectEvent, useState } from 'react'
import { createLogger } from '../../config/logger'
import { offlineService } from '../../services/offlineService'
import { recordScan } from '../../services/patrolEntryService'
import { LogAudience, LogEntryType } from '../../types/log'
import type { OfflinePayloads, QueuedAction } from '../../types/offline'
import type { ScanVerification } from '../../types/patrolEntry'
import { type Checkpoint, CheckpointType, type GeoPoint } from '../../types/site'
import { getErrorMessage } from '../../utils/errors'
import { CHECKPOINT_GONE } from '../../utils/offlineQueue'
import { describeScan, findScanDoubt } from '../../utils/scanDoubt'
import { findScannedCheckpoint } from '../../utils/scannedCode'
import type { PatrolWork } from './patrolWork'
import { createEntry, useEntryRecorder } from './useEntryRecorder'

const logger = createLogger('GuardView')

export function useScanAction(work: PatrolWork) {
  const { site, sheets, addLog, removeLog, markCheckpointScanned } = work
  const { patrol, reportFate, tell } = useEntryRecorder(work)
  const [isScanning, setIsScanning] = useState(false)

  // A slow line may bring the refusal only after the scanner has closed.
  const tellRefusal = useEffectEvent(({ type, payload }: QueuedAction, reason: string) => {
    const { checkpointId, checkpointName, metadata } = payload as OfflinePayloads['SCAN']
    if (type !== 'SCAN' || metadata?.shiftId !== work.shiftId || reason.startsWith(CHECKPOINT_GONE)) return
    if (metadata.originalLogId) removeLog(metadata.originalLogId)
    tell(`The scan of ${checkpointName} failed to save. Please scan it again.`, { error: reason, checkpointId })
  })
  useEffect(() => offlineService.onRefusal((action, reason) => tellRefusal(action, reason)), [])

  /** Rejects, after the officer was told, when the scan does not count. */
  async function handleScanComplete(
    code: string,
    verification?: ScanVerification | null,
    details?: Record<string, unknown>,
    fix?: GeoPoint | null,
  ): Promise<void> {
    sheets.setShowScanner(false)
    setIsScanning(true)
    try {
      await recordCheckpoint(findCheckpoint(code), verification ?? undefined, details, fix ?? undefined)
    } finally {
      setIsScanning(false)
    }
  }

  function findCheckpoint(code: string): Checkpoint {
    // A site kept by an older release may lack its list.
    const checkpoints = site.checkpoints as Checkpoint[] | undefined
    const checkpoint = checkpoints && findScannedCheckpoint(checkpoints, code)
    if (checkpoint) return checkpoint
    const refusal = checkpoints
      ? `WARNING: Invalid QR code scanned: ${code}`
      : 'ERROR: Site configuration issue - checkpoints unavailable'
    logger.error(refusal)
    tell(refusal)
    throw new Error(refusal)
  }

  async function recordCheckpoint(
    checkpoint: Checkpoint,
    verification: ScanVerification | undefined,
    details: Record<string, unknown> | undefined,
    location: GeoPoint | undefined,
  ): Promise<void> {
    const { id: checkpointId, name: checkpointName, type } = checkpoint
    if (verification?.verified === false) {
      logger.warn('The scan goes on without a verified position:', verification.message)
    }
    const proof = { ...details, ...(verification && describeVerification(verification)) }
    const entry = {
      ...createEntry(LogEntryType.SCAN, describeScan(checkpointName, proof)),
      location,
      audience: LogAudience.ADMIN,
    }
    const metadata = {
      ...proof,
      checkpointId,
      checkpointName,
      scannedAt: entry.timestamp,
      scanMethod: details?.scanMethod ?? (type === CheckpointType.NFC ? 'NFC' : 'QR'),
    }
    try {
      const fate = await recordScan(patrol, checkpoint, { ...entry, metadata })
      markCheckpointScanned(checkpointId, entry.timestamp)
      addLog({ ...entry, metadata })
      sheets.confirmRecorded(
        fate === 'stored' ? checkpointName : `${checkpointName} (offline)`,
        findScanDoubt(metadata),
      )
      reportFate(fate)
    } catch (error) {
      logger.error('Failed to record a scan:', error)
      removeLog(entry.id)
      tell('Scan failed to save. Please try scanning again.', { error: getErrorMessage(error), checkpointId })
      throw error
    }
  }

  return { handleScanComplete, isScanning }
}

/** A scan counts without a good position, too, and says so. */
function describeVerification(verification: ScanVerification): Record<string, unknown> {
  const { verified, message, distanceMeters, gpsAccuracy } = verification
  return {
    scanVerified: verified,
    gpsWarning: !verified,
    ...(!verified && { gpsWarningMessage: message || 'GPS verification failed' }),
    scanDistanceMeters: distanceMeters >= 0 ? distanceMeters : null,
    gpsAccuracy,
    verification: verified ? verification : { ...verification, verified: true, withinRange: false },
  }
}
