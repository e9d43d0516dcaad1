/** The figures with which an officer closes a shift, and the report's text where no AI writes one. */

import { DEFAULT_GEOFENCE_RADIUS_M, GEOFENCE_TOLERANCE_M, HOUR_MS, MINUTE_MS } from '../../config/constants'
import type { LogEntry, LogEntryType } from '../../types/log'
import type { Checkpoint, GeoPoint } from '../../types/site'
import { readTime } from '../clock'
import { calculateDistance } from '../distance'
import { hasPosition } from '../siteVerification'
import { buildVerificationInput, computeVerificationConfidence } from './verificationConfidence'

const START_VERIFICATION_MS = 5 * MINUTE_MS
const START_EVIDENCE_MS = 10 * MINUTE_MS
const POINTS_PER_MISSED_SCAN = 5

type Position = Pick<GeoPoint, 'lat' | 'lng'>

export interface FinishedShift {
  logs: LogEntry[]
  pings: GeoPoint[]
  checkpoints: Checkpoint[]
  shiftStartTime?: number
  siteLocation?: Position
  /** Metres. */
  geofenceRadius?: number
  currentLocation?: Position
}

export interface EndLocationCheck {
  status: 'verified' | 'off_site' | 'unknown'
  /** Metres from the site's centre; 0 when unknown. */
  distance: number
}

export type ShiftFigures = ReturnType<typeof computeShiftFigures>

export function computeShiftFigures(shift: FinishedShift, now = readTime()) {
  const { logs, pings, checkpoints } = shift
  const effectiveStartTime = shift.shiftStartTime ?? logs[0]?.timestamp ?? now
  const startVerificationPassed = isStartVerified(shift, effectiveStartTime)
  const startFallbackEvidence = logs.some(
    ({ type, timestamp }) => type === 'SCAN' && isWithin(timestamp, effectiveStartTime, START_EVIDENCE_MS),
  )
  const verification = computeVerificationConfidence(
    buildVerificationInput({
      logs,
      gpsSamples: pings,
      checkpoints,
      shiftStartTime: effectiveStartTime,
      shiftEndTime: now,
      startVerificationPassed,
      startFallbackEvidence,
    }),
  )
  return {
    hours: formatShiftHours(effectiveStartTime, now),
    effectiveStartTime,
    endLocation: checkEndLocation(shift),
    incidents: logs.filter(({ type }) => type === 'INCIDENT'),
    startVerificationPassed,
    startFallbackEvidence,
    verification,
    ...computeCompliance(logs, checkpoints),
  }
}

export function checkEndLocation({ siteLocation, currentLocation, geofenceRadius }: FinishedShift): EndLocationCheck {
  if (!isLocated(siteLocation) || !currentLocation) return { status: 'unknown', distance: 0 }
  const distance = measure(currentLocation, siteLocation)
  const limit = (geofenceRadius || DEFAULT_GEOFENCE_RADIUS_M) + GEOFENCE_TOLERANCE_M
  return { status: distance <= limit ? 'verified' : 'off_site', distance }
}

export function computeCompliance(logs: LogEntry[], checkpoints: Checkpoint[]) {
  const missedScans = logs.filter(({ type, content }) => type === 'SYSTEM' && content.includes('MISSED SCAN'))
  const keys = logs.filter(({ type }) => type === 'SCAN').map(complianceCheckpointKey)
  const uniqueCheckpointsScanned = new Set(keys.filter((key) => key !== null)).size
  const totalCheckpoints = checkpoints.length
  const percent = Math.round((uniqueCheckpointsScanned * 100) / totalCheckpoints)
  const score = percent - POINTS_PER_MISSED_SCAN * missedScans.length
  return {
    missedScans,
    uniqueCheckpointsScanned,
    totalCheckpoints,
    complianceScore: totalCheckpoints === 0 ? undefined : Math.min(100, Math.max(0, score)),
  }
}

/** Which checkpoint a scan belongs to. Unlike the score of the shift's evidence, this leaves out what names none. */
export function complianceCheckpointKey({ content, metadata }: LogEntry): string | null {
  const id = readWord(metadata?.checkpointId)
  if (id) return `id:${id}`
  const name = readWord(metadata?.checkpointName) || readWord(/Verified Checkpoint:\s*(.+)$/i.exec(content)?.[1])
  if (name) return `name:${name.toLowerCase()}`
  const inParentheses = /\(([^)]+)\)/.exec(content)?.[1]
  return inParentheses === undefined ? null : `id:${inParentheses.trim()}`
}

const END_SHIFT_REPORT_MARK = '*Locally generated summary*'
const LOCAL_REPORT_HEAD = '# Shift Report (Locally Generated)'

/** Stored reports are parsed by this layout. */
export function buildEndShiftFallbackReport(
  guardName: string,
  siteName: string,
  shiftStartTime: number | undefined,
  logs: LogEntry[],
  pingCount: number,
): string {
  const ofType = (type: LogEntryType) => logs.filter((log) => log.type === type)
  const incidents = ofType('INCIDENT').map(
    ({ timestamp, content }, index) => `${index + 1}. ${new Date(timestamp).toLocaleTimeString()} - ${content}`,
  )
  const now = readTime()
  return [
    '# End of Watch Report',
    '',
    `**Officer:** ${guardName || 'Unknown'}`,
    `**Site:** ${siteName || 'Unknown Site'}`,
    `**Date:** ${new Date(now).toLocaleDateString()}`,
    '',
    '## Shift Summary',
    '',
    `- **Duration:** ${formatShiftHours(shiftStartTime ?? now, now)} hours`,
    `- **Total Scans:** ${ofType('SCAN').length}`,
    `- **Incidents Reported:** ${incidents.length}`,
    `- **GPS Pings:** ${pingCount}`,
    '',
    ...(incidents.length > 0 ? ['## Incidents', '', ...incidents] : []),
    '',
    '---',
    END_SHIFT_REPORT_MARK,
    '',
  ].join('\n')
}

/** Whether the text was put together on the device, by this sheet or by the service that asks the AI. */
export function isLocalReport(summary: string): boolean {
  return summary.startsWith(LOCAL_REPORT_HEAD) || summary.trimEnd().endsWith(END_SHIFT_REPORT_MARK)
}

function formatShiftHours(start: number, end: number): string {
  return ((end - start) / HOUR_MS).toFixed(1)
}

function isStartVerified({ pings, siteLocation, geofenceRadius }: FinishedShift, start: number): boolean {
  if (!isLocated(siteLocation)) return true
  const radius = geofenceRadius || DEFAULT_GEOFENCE_RADIUS_M
  return pings.some(
    (ping) => isWithin(ping.timestamp, start, START_VERIFICATION_MS) && measure(ping, siteLocation) <= radius,
  )
}

function isWithin(time: number, start: number, durationMs: number): boolean {
  return time >= start && time <= start + durationMs
}

/** A site that nobody has located yet says nothing about where the officer is. */
function isLocated(location: Position | undefined): location is Position {
  return hasPosition({ location })
}

function measure(one: Position, other: Position): number {
  return calculateDistance(one.lat, one.lng, other.lat, other.lng)
}

function readWord(value: unknown): string {
  return typeof value === 'string' ? value.trim() : ''
}
