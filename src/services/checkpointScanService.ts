/** Where a checkpoint was scanned: how near by the phone's own fix, and what the backend thinks of that fix. */
import { createLogger } from '../config/logger'
import type { ScanVerification } from '../types/patrolEntry'
import type { Checkpoint, GeoPoint } from '../types/site'
import { withTimeout } from '../utils/withTimeout'
import { invokeFunction } from './backend/functionCalls'
import { backendClient } from './backendClient'
import { verifyCheckpointProximity } from './locationService'
import { requiresGpsVerification } from './sites/siteRows'

const logger = createLogger('ScannerModal')

export const QR_SCAN_RADIUS_M = 50
export const NFC_SCAN_RADIUS_M = 50
export const GPS_SCAN_RADIUS_M = 50

/** Nobody stands before a checkpoint for a second opinion. */
const OPINION_TIMEOUT_MS = 2000

/** The backend's verdict on a position. */
export interface PositionValidation {
  valid: boolean
  reason?: string
  warnings?: string[]
}

export function hasUsableCheckpointLocation(location: Partial<GeoPoint> | null | undefined): boolean {
  const { lat, lng } = location ?? {}
  return Number.isFinite(lat) && Number.isFinite(lng) && !(lat === 0 && lng === 0)
}

/** A scan without a distance counts, with a word on why there is none. */
export function verifyScan(checkpoint: Checkpoint, fix: GeoPoint | null, radiusM: number): ScanVerification {
  const unmeasured = { verified: true, distanceMeters: -1, gpsAccuracy: null, withinRange: false }
  if (!requiresGpsVerification(checkpoint)) {
    return { ...unmeasured, withinRange: true, message: 'GPS verification not required for this checkpoint' }
  }
  if (!hasUsableCheckpointLocation(checkpoint.location)) {
    const message = 'GPS verification enabled but no checkpoint GPS configured — scan allowed with warning'
    return { ...unmeasured, message }
  }
  if (!fix) return { ...unmeasured, message: 'GPS location unavailable — scan allowed with warning' }
  return verifyCheckpointProximity(fix, checkpoint.location, radiusM)
}

/** A scan as it is handed over: a doubted position makes it a scan with a warning, never a refused one. */
export interface VettedScan {
  verification: ScanVerification
  /** Absent when the backend was not asked or did not answer. */
  positionValidation?: PositionValidation
}

/** Asks the backend for a second opinion on where a verified scan was made. */
export async function vetScan(
  checkpoint: Checkpoint,
  verification: ScanVerification,
  fix: GeoPoint | null,
): Promise<VettedScan> {
  if (!backendClient || !fix || !navigator.onLine || !requiresGpsVerification(checkpoint)) return { verification }
  const positionValidation = await validatePosition(fix).catch((error) => {
    logger.warn('Server position validation unavailable; continuing with local verification only', error)
  })
  if (!positionValidation) return { verification }
  if (positionValidation.valid) return { verification, positionValidation }
  const message = `Position validation warning (${positionValidation.reason || 'untrusted location'}) — scan allowed`
  const gpsAccuracy = verification.gpsAccuracy ?? fix.accuracy ?? null
  return { verification: { ...verification, gpsAccuracy, withinRange: false, message }, positionValidation }
}

async function validatePosition({ lat, lng, accuracy, timestamp }: GeoPoint): Promise<PositionValidation> {
  const position = { lat, lng, accuracy, timestamp }
  const request = invokeFunction<Partial<PositionValidation> | null>('validate-position', { position })
  const answer = await withTimeout(request, OPINION_TIMEOUT_MS)
  const warnings = Array.isArray(answer?.warnings) ? answer.warnings : undefined
  return { valid: answer?.valid !== false, reason: answer?.reason, warnings }
}
