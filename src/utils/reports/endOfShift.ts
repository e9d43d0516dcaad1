/** The figures with which an officer closes a shift, and the report's text where no AI writes one. */

import { DEFAULT_GEOFENCE_RADIUS_M, GEOFENCE_TOLERANCE_M, HOUR_MS } from '../../config/constants'
import type { LogEntry, LogEntryType } from '../../types/log'
import type { ReportMediaItem } from '../../types/reportMedia'
import type { GeoPoint } from '../../types/site'
import { readTime } from '../clock'
import { writeEndOfWatchHead } from './endOfWatchHead'
import { END_SHIFT_REPORT_MARK } from './isLocalReport'
import { isLocated, measure, type ShiftEvidence, scoreEvidence } from './shiftEvidence'
import { gatherShiftFacts, isIncident, type ShiftCheckpoint } from './shiftFacts'

type Position = Pick<GeoPoint, 'lat' | 'lng'>

export interface FinishedShift extends ShiftEvidence {
  logs: LogEntry[]
  checkpoints: ShiftCheckpoint[]
  media?: ReportMediaItem[]
  shiftStartTime?: number
  currentLocation?: Position
  colleagueIncidentCount?: number
}

export interface EndLocationCheck {
  status: 'verified' | 'off_site' | 'unknown'
  /** Metres from the site's centre; 0 when unknown. */
  distance: number
}

export type ShiftFigures = ReturnType<typeof computeShiftFigures>

export function computeShiftFigures(shift: FinishedShift, now = readTime()) {
  const { logs, pings, checkpoints, media, colleagueIncidentCount } = shift
  const effectiveStartTime = shift.shiftStartTime ?? logs[0]?.timestamp ?? now
  const facts = gatherShiftFacts({
    shiftStartTime: effectiveStartTime,
    shiftEndTime: now,
    entries: logs,
    checkpoints,
    locationPingCount: pings.length,
    media,
    colleagueIncidentCount,
  })
  return {
    hours: formatShiftHours(effectiveStartTime, now),
    effectiveStartTime,
    endLocation: checkEndLocation(shift),
    incidents: logs.filter(isIncident),
    ...scoreEvidence(shift, facts),
    complianceScore: facts.complianceScore,
    facts,
  }
}

export function checkEndLocation({ siteLocation, currentLocation, geofenceRadius }: FinishedShift): EndLocationCheck {
  if (!isLocated(siteLocation) || !currentLocation) return { status: 'unknown', distance: 0 }
  const distance = measure(currentLocation, siteLocation)
  const limit = (geofenceRadius || DEFAULT_GEOFENCE_RADIUS_M) + GEOFENCE_TOLERANCE_M
  return { status: distance <= limit ? 'verified' : 'off_site', distance }
}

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
    ...writeEndOfWatchHead(guardName, siteName, now),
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

function formatShiftHours(start: number, end: number): string {
  return ((end - start) / HOUR_MS).toFixed(1)
}
