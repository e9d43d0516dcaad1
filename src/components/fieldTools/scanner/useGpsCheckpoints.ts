import { ensureLocationPermission } from '../../../controllers/useGPSLocation'
import { useRenewal } from '../../../controllers/useRenewal'
import { GPS_SCAN_RADIUS_M } from '../../../services/checkpointScanService'
import { verifyCheckpointProximity } from '../../../services/locationService'
import { type DeviceFix, getCurrentFix } from '../../../services/positionService'
import type { ScanVerification } from '../../../types/patrolEntry'
import type { Checkpoint, GeoPoint } from '../../../types/site'
import { readTime } from '../../../utils/clock'
import { calculateDistance } from '../../../utils/distance'
import { getErrorMessage } from '../../../utils/errors'
import type { ScanWork } from './scannerProps'

const FIX_OPTIONS = { enableHighAccuracy: true, timeout: 15_000, maximumAge: 0 }
/** The list shows the way to a checkpoint. */
const FOLLOWING_MS = 5000
const NO_FIX = 'Unable to get a GPS fix yet. Move to a clearer area and try again.'

export interface GpsCheckpointRow {
  checkpoint: Checkpoint
  verification: ScanVerification
  /** Null when either position is missing. */
  distanceMeters: number | null
}

export type GpsCheckpointsState = ReturnType<typeof useGpsCheckpoints>

/** The site's GPS checkpoints by their distance from where the officer stands. */
export function useGpsCheckpoints({ checkpoints, position, onScanComplete }: ScanWork) {
  const { fix, isAcquiring, retake } = position
  useRenewal(position.follow, true, FOLLOWING_MS)
  const error = position.error === undefined ? null : getErrorMessage(position.error, NO_FIX) || NO_FIX

  const rows = checkpoints
    .map((checkpoint) => gradeCheckpoint(checkpoint, fix, error))
    .sort((a, b) => (a.distanceMeters ?? Number.MAX_VALUE) - (b.distanceMeters ?? Number.MAX_VALUE))

  function choose({ checkpoint: { id, name }, verification }: GpsCheckpointRow) {
    const metadata = { scanMethod: 'GPS', checkpointId: id, checkpointName: name, scannedAt: readTime() }
    // The patrol closes the scanner, and tells the officer when a scan does not count.
    onScanComplete(id, verification, metadata, fix).catch(() => {})
  }

  return { fix, isAcquiring, error, rows, choose, acquire: retake }
}

/** One that the officer waits for, beside the checkpoint. */
export async function takeScanFix(): Promise<DeviceFix> {
  const { granted, status } = await ensureLocationPermission()
  if (!granted) {
    throw new Error(
      status === 'prompt-with-rationale'
        ? 'Location access is required for GPS checkpoint verification.'
        : 'Location permission is blocked. Allow location in Android app settings and try again.',
    )
  }
  return getCurrentFix(FIX_OPTIONS)
}

function gradeCheckpoint(checkpoint: Checkpoint, fix: GeoPoint | null, error: string | null): GpsCheckpointRow {
  const { location } = checkpoint
  if (location && fix) {
    return {
      checkpoint,
      verification: verifyCheckpointProximity(fix, location, GPS_SCAN_RADIUS_M),
      distanceMeters: calculateDistance(fix.lat, fix.lng, location.lat, location.lng),
    }
  }
  const message = location
    ? (error ?? 'Current GPS position is unavailable. Verification will be saved with a warning.')
    : 'GPS checkpoint has no configured location yet. Verification will be saved with a warning.'
  const gpsAccuracy = fix?.accuracy ?? null
  return {
    checkpoint,
    verification: { verified: true, distanceMeters: -1, gpsAccuracy, withinRange: false, message },
    distanceMeters: null,
  }
}
