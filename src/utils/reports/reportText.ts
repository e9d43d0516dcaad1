import type { LogEntry, LogEntryType } from '../../types/log'
import type { Checkpoint } from '../../types/site'
import type { StructuredReportData } from '../../types/structuredReport'
import { readTime } from '../clock'
import { tellColleagueIncidents, tellColleagueScans } from './compliance'
import { selectUntoldActivity } from './documentText'
import { writeEndOfWatchHead } from './endOfWatchHead'
import { PENDING_FILES } from './incidentMedia'
import { listMissedCheckpoints } from './patrolRounds'
import { formatReportDay, formatTimeUnder } from './reportDateTime'
import { describeRounds } from './reportLines'
import { gatherShiftFacts, isForReaders } from './shiftFacts'

/** The report's text with the measured facts below it, for readers who get nothing but the text. */
export function appendStructuredSectionsToMarkdown(
  reportText: string,
  data: StructuredReportData | undefined,
  timeZone?: string,
): string {
  if (!data) return reportText
  const { incidents } = data
  const shiftDay = formatReportDay(data.shiftStartTime, timeZone)
  const formatTime = (time: number) => formatTimeUnder(shiftDay, time, timeZone)
  const others = tellColleagueIncidents(data.colleagueIncidentCount)
  const activity = selectUntoldActivity(data.activityTimeline, reportText)
  return [
    reportText.trim(),
    ...(data.totalCheckpointsExpected > 0 ? writeCheckpointLog(data, formatTime) : []),
    '## Incidents',
    ...incidents.map(({ category, severity, timestamp, description, actionTaken }, index) =>
      [
        `### Incident ${index + 1}: ${category}`,
        `- **Severity:** ${severity}`,
        `- **Time:** ${formatTime(timestamp)}`,
        `- **Description:** ${description}`,
        ...(actionTaken ? [`- **Action Taken:** ${actionTaken}`] : []),
      ].join('\n'),
    ),
    ...(incidents.length === 0 ? ['No incidents reported during this shift.'] : []),
    ...(reportText.includes(others) ? [] : [others]),
    '## Patrol Activity',
    `- **Location Confirmations:** ${data.locationPingCount}`,
    `- **Image Count:** ${data.imageCount}${data.isUploadPending ? `. ${PENDING_FILES}` : ''}`,
    `- **Timeline Entries:** ${data.activityTimeline.length}`,
    ...activity.map(({ timestamp, content }) => `- **${formatTime(timestamp)}:** ${content.replace(/\s+/g, ' ')}`),
  ].join('\n\n')
}

function writeCheckpointLog(data: StructuredReportData, formatTime: (time: number) => string): string[] {
  const { checkpoints, visits } = data
  const verifiedCount = checkpoints.filter(({ verified }) => verified).length
  const rounds = describeRounds(data)
  return [
    '## Checkpoint Log',
    `- **Verified:** ${verifiedCount} of ${visits.length}`,
    `- **Missed:** ${listMissedCheckpoints(visits).length}`,
    ...(rounds ? [rounds] : []),
    ...checkpoints.map(({ name, scanMethod, timestamp, doubt }, index) =>
      [
        `### Checkpoint ${index + 1}: ${name}`,
        `- **Type:** ${scanMethod}`,
        `- **Time:** ${formatTime(timestamp)}`,
        `- **Status:** ${doubt ? `Unverified, ${doubt}` : 'Verified'}`,
      ].join('\n'),
    ),
    ...(data.scannedByColleagues
      ? [tellColleagueScans(data.scannedByColleagues)]
      : checkpoints.length === 0 && !rounds
        ? ['No checkpoints scanned during this shift.']
        : []),
  ]
}

const LISTED_SCANS = 10

interface EndOfWatchInput {
  guardName?: string
  siteName?: string
  shiftStartTime?: number
  logs: LogEntry[]
  checkpoints: Checkpoint[]
  pingCount: number
}

/** The end-of-watch report for when no other can be had. */
export function buildLocalFallbackReport(shift: EndOfWatchInput): string {
  const { guardName, siteName, shiftStartTime, logs, checkpoints, pingCount } = shift
  const now = readTime()
  const ofType = (type: LogEntryType) => logs.filter((log) => log.type === type && isForReaders(log))
  const [scans, incidents] = [ofType('SCAN'), ofType('INCIDENT')]
  const facts = gatherShiftFacts({
    shiftStartTime: shiftStartTime ?? now,
    shiftEndTime: now,
    entries: logs,
    checkpoints,
    locationPingCount: pingCount,
  })
  const hours = (now - (shiftStartTime ?? now)) / 3_600_000
  const clock = ({ timestamp }: LogEntry) => new Date(timestamp).toLocaleTimeString()
  return [
    ...writeEndOfWatchHead(guardName, siteName, now),
    '## Shift Timeline',
    '',
    `- **Start:** ${shiftStartTime ? formatMoment(shiftStartTime) : 'N/A'}`,
    `- **End:** ${formatMoment(now)}`,
    `- **Duration:** ${hours.toFixed(1)} hours`,
    '',
    '## Shift Summary',
    '',
    `- **Total Scans:** ${scans.length}`,
    `- **Incidents Reported:** ${incidents.length}`,
    `- **System Events:** ${ofType('SYSTEM').length}`,
    `- **AI Interactions:** ${ofType('CHAT').length}`,
    `- **GPS Pings Recorded:** ${pingCount}`,
    '',
    ...(checkpoints.length > 0
      ? [
          '## Checkpoint Activity',
          '',
          `- **Checkpoints Visited:** ${facts.totalCheckpointsVisited} of ${facts.totalCheckpointsExpected}`,
          `- **Compliance Rate:** ${facts.complianceScore}%`,
          '',
        ]
      : []),
    ...(incidents.length > 0
      ? ['## Incidents', '', ...incidents.map((log, index) => `${index + 1}. **${clock(log)}** - ${log.content}`), '']
      : []),
    ...(scans.length > 0
      ? [
          '## Scan Log',
          '',
          ...scans.slice(0, LISTED_SCANS).map((log) => `- ${clock(log)} - ${log.content}`),
          ...(scans.length > LISTED_SCANS ? [`- ... and ${scans.length - LISTED_SCANS} more scans`] : []),
          '',
        ]
      : []),
    '---',
    '*This is a locally generated summary. AI-powered analysis was unavailable.*',
    '',
  ].join('\n')
}

function formatMoment(time: number): string {
  const clock = { hour: '2-digit', minute: '2-digit', second: '2-digit' } as const
  return new Date(time).toLocaleString(undefined, { year: 'numeric', month: 'numeric', day: 'numeric', ...clock })
}
