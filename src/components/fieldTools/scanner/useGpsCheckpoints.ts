import { useEffect, useEffectEvent, useState } from 'react'
import { ensureLocationPermission } from '../../../controllers/useGPSLocation'
import { GPS_SCAN_RADIUS_M } from '../../../services/checkpointScanService'
import { verifyCheckpointProximity } from '../../../services/locationService'
import { getCurrentFix } from '../../../services/positionService'
import type { ScanVerification } from '../../../types/patrolEntry'
import type { Checkpoint, GeoPoint } from '../../../types/site'
import { readTime } from '../../../utils/clock'
import { calculateDistance } from '../../../utils/distance'
import { getErrorMessage } from '../../../utils/errors'
import type { ScannerProps } from './scannerProps'

const FIX_OPTIONS = { enableHighAccuracy: true, timeout: 15_000, maximumAge: 0 }

export interface GpsCheckpointRow {
  checkpoint: Checkpoint
  verification: ScanVerification
  /** Null when either position is missing. */
  distanceMeters: number | null
}

export type GpsCheckpointsState = ReturnType<typeof useGpsCheckpoints>

/** The site's GPS checkpoints by their distance from a fix that is taken for this very scan. */
export function useGpsCheckpoints(isActive: boolean, { checkpoints, currentLocation, onScanComplete }: ScannerProps) {
  const [ownFix, setOwnFix] = useState<GeoPoint | null>(null)
  const [isAcquiring, setIsAcquiring] = useState(false)
  const [error, setError] = useState<string | null>(null)
  const fix = ownFix ?? currentLocation

  async function acquire() {
    setIsAcquiring(true)
    setError(null)
    try {
      setOwnFix(await takeFix())
    } catch (failure) {
      setOwnFix(null)
      const fallback = 'Unable to get a GPS fix yet. Move to a clearer area and try again.'
      setError(getErrorMessage(failure, fallback) || fallback)
    } finally {
      setIsAcquiring(false)
    }
  }
  const start = useEffectEvent(acquire)
  useEffect(() => {
    if (isActive) void start()
  }, [isActive])

  const rows = checkpoints
    .map((checkpoint) => gradeCheckpoint(checkpoint, fix, error))
    .sort((a, b) => (a.distanceMeters ?? Number.MAX_VALUE) - (b.distanceMeters ?? Number.MAX_VALUE))

  function choose({ checkpoint: { id, name }, verification }: GpsCheckpointRow) {
    const metadata = { scanMethod: 'GPS', checkpointId: id, checkpointName: name, scannedAt: readTime() }
    // The patrol closes the scanner, and tells the officer when a scan does not count.
    onScanComplete(id, verification, metadata).catch(() => {})
  }

  return { fix, isAcquiring, error, rows, choose, acquire: () => void acquire() }
}

async function takeFix(): Promise<GeoPoint> {
  const { granted, status } = await ensureLocationPermission()
  if (!granted) {
    throw new Error(
      status === 'prompt-with-rationale'
        ? 'Location access is required for GPS checkpoint verification.'
        : 'Location permission is blocked. Allow location in Android app settings and try again.',
    )
  }
  const { latitude, longitude, accuracy, timestamp } = await getCurrentFix(FIX_OPTIONS)
  return { lat: latitude, lng: longitude, accuracy, timestamp }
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
