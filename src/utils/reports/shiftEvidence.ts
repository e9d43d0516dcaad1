// The backend's functions read this file too, and their runtime wants the endings.
import { DEFAULT_GEOFENCE_RADIUS_M, MINUTE_MS } from '../../config/constants.ts'
import type { GeoPoint } from '../../types/site'
import type { StructuredReportData } from '../../types/structuredReport'
import { calculateDistance } from '../distance.ts'
import type { ShiftEntry } from './shiftFacts.ts'
import { buildVerificationInput, computeVerificationConfidence } from './verificationConfidence.ts'

const START_VERIFICATION_MS = 5 * MINUTE_MS
const START_EVIDENCE_MS = 10 * MINUTE_MS

type Position = Pick<GeoPoint, 'lat' | 'lng'>

/** With its own entries and positions alone. */
export interface ShiftEvidence {
  logs: ShiftEntry[]
  pings: GeoPoint[]
  siteLocation?: Position
  /** Metres. */
  geofenceRadius?: number
}

/** How well the records of a shift prove that its officer was on site and at work. */
export function scoreEvidence(shift: ShiftEvidence, facts: StructuredReportData) {
  const { logs, pings } = shift
  const start = {
    startVerificationPassed: isStartVerified(shift, facts.shiftStartTime),
    startFallbackEvidence: logs.some(
      ({ type, timestamp }) => type === 'SCAN' && timestamp <= facts.shiftStartTime + START_EVIDENCE_MS,
    ),
  }
  const input = buildVerificationInput({ logs, gpsSamples: pings, ...start }, facts)
  return { ...start, verification: computeVerificationConfidence(input) }
}

function isStartVerified({ logs, pings, siteLocation, geofenceRadius }: ShiftEvidence, start: number): boolean {
  if (!isLocated(siteLocation)) return true
  // The test that let the patrol begin knew how accurate its position was.
  if (logs.some(({ metadata }) => metadata?.action === 'PATROL_START' && metadata.isOnSite)) return true
  const radius = geofenceRadius || DEFAULT_GEOFENCE_RADIUS_M
  return pings.some(
    // The one that opened the patrol is a moment older than its start.
    (ping) => ping.timestamp <= start + START_VERIFICATION_MS && measure(ping, siteLocation) <= radius,
  )
}

/** A site that nobody has located yet says nothing about where the officer is. */
export function isLocated(location: Position | undefined): location is Position {
  return location !== undefined && (location.lat !== 0 || location.lng !== 0)
}

export function measure(one: Position, other: Position): number {
  return calculateDistance(one.lat, one.lng, other.lat, other.lng)
}
