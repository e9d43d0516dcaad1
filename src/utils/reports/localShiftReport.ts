import type { LogEntry, LogEntryType } from '../../types/log'
import { readTime } from '../clock'

/** The report that an officer gets when no AI can write one. */
export function buildLocalShiftReport(logs: LogEntry[], guardName: string, shiftStartTime = readTime()): string {
  const count = (type: LogEntryType) => logs.filter((log) => log.type === type).length
  const observations = logs.filter(({ type }) => type === 'OBSERVATION')
  return [
    '# Shift Report (Locally Generated)',
    '',
    '## Executive Summary',
    `**Officer:** ${guardName}`,
    `**Date:** ${new Date(shiftStartTime).toLocaleDateString()}`,
    `**Shift Period:** ${formatMoment(logs[0])} — ${formatMoment(logs.at(-1))}`,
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

function formatMoment(log: LogEntry | undefined): string {
  return log ? new Date(log.timestamp).toLocaleString() : 'N/A'
}

function formatTime({ timestamp }: LogEntry): string {
  return new Date(timestamp).toLocaleTimeString()
}
