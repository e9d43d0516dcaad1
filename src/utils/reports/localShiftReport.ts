import type { LogEntry, LogEntryType } from '../../types/log'
import type { StructuredReportData } from '../../types/structuredReport'
import { LOCAL_REPORT_HEAD } from './isLocalReport'
import { REPORT_EXCLUDED_LOG_TYPES } from './shiftReportDigest'

/** The shift's report when no AI can write one. The officer's talk with the assistant is none of its readers' business. */
export function buildLocalShiftReport(
  timeline: LogEntry[],
  guardName: string,
  { shiftStartTime, shiftEndTime }: Pick<StructuredReportData, 'shiftStartTime' | 'shiftEndTime'>,
): string {
  const logs = timeline.filter(({ type }) => !REPORT_EXCLUDED_LOG_TYPES.includes(type))
  const count = (type: LogEntryType) => logs.filter((log) => log.type === type).length
  const observations = logs.filter(({ type }) => type === 'OBSERVATION')
  return [
    LOCAL_REPORT_HEAD,
    '',
    '## Executive Summary',
    `**Officer:** ${guardName}`,
    `**Date:** ${new Date(shiftStartTime).toLocaleDateString()}`,
    `**Shift Period:** ${formatMoment(shiftStartTime)} — ${formatMoment(shiftEndTime)}`,
    '',
    'This report was generated locally due to connectivity issues with the AI service.',
    '',
    '## Shift Summary',
    `- **Scans Completed:** ${count('SCAN')}`,
    `- **Incidents Reported:** ${count('INCIDENT')}`,
    `- **Observations Logged:** ${count('OBSERVATION')}`,
    '',
    ...(observations.length > 0 ? ['## Observations'] : []),
    ...observations.map((log) => `- [${formatTime(log)}] ${log.content}`),
    '## Activity Log',
    ...logs.map((log) => `- [${formatTime(log)}] **${log.type}:** ${log.content}`),
  ].join('\n')
}

function formatMoment(time: number): string {
  return new Date(time).toLocaleString()
}

function formatTime({ timestamp }: LogEntry): string {
  return new Date(timestamp).toLocaleTimeString()
}
