import type { LogEntry, LogEntryType } from '../../types/log'
import { cutText } from '../cutText'

export const REPORT_EXCLUDED_LOG_TYPES: LogEntryType[] = ['CHAT', 'ANALYSIS']
const REPORT_PRIORITY_LOG_TYPES: LogEntryType[] = ['INCIDENT', 'OBSERVATION', 'IMAGE', 'SYSTEM']
const MAX_REPORT_LOG_ENTRIES = 180
const MAX_CONTENT_LENGTH = 400
/** What a witness says, or a photo's words, go to the insurer with the report. */
const STATEMENTS: LogEntryType[] = ['OBSERVATION', 'IMAGE']
const MAX_STATEMENT_LENGTH = 4000
const MAX_METADATA_LENGTH = 160
const METADATA_KEYS = [
  'action',
  'observationCategory',
  'severity',
  'category',
  'actionTaken',
  'checkpointId',
  'checkpointName',
  'scanMethod',
  'forReport',
  'distanceToSite',
  'siteDistanceMeters',
  'siteEffectiveDistanceMeters',
  'siteRadiusMeters',
  'siteBufferMeters',
  'offSiteWarning',
  'locationVerification',
  'gpsAccuracy',
  'notes',
]

export interface DigestEntry {
  timestamp: number
  type: LogEntryType
  content: string
  metadata?: Record<string, string | number | boolean>
}

/** What the report's writer is told of a shift: a bounded number of short entries, the important ones first of all. */
export function compactLogsForReport(logs: LogEntry[]): DigestEntry[] {
  const entries = logs
    .filter(({ type }) => !REPORT_EXCLUDED_LOG_TYPES.includes(type))
    .map(({ timestamp, type, content, metadata }) => ({
      timestamp,
      type,
      content:
        typeof content === 'string'
          ? truncateWithEllipsis(content, STATEMENTS.includes(type) ? MAX_STATEMENT_LENGTH : undefined)
          : '',
      metadata: compactReportMetadata(metadata),
    }))
  if (entries.length <= MAX_REPORT_LOG_ENTRIES) return entries
  const isPriority = ({ type }: DigestEntry) => REPORT_PRIORITY_LOG_TYPES.includes(type)
  const important = entries.filter(isPriority).slice(-MAX_REPORT_LOG_ENTRIES)
  const room = MAX_REPORT_LOG_ENTRIES - important.length
  const others = room > 0 ? entries.filter((entry) => !isPriority(entry)).slice(-room) : []
  return [...important, ...others].sort((one, other) => one.timestamp - other.timestamp)
}

export function truncateWithEllipsis(text: string, max = MAX_CONTENT_LENGTH): string {
  const trimmed = text.trim()
  return trimmed.length <= max ? trimmed : `${cutText(trimmed, max - 1).trimEnd()}…`
}

export function compactReportMetadata(metadata: unknown): DigestEntry['metadata'] {
  if (typeof metadata !== 'object' || metadata === null) return undefined
  const given = metadata as Record<string, unknown>
  const kept = METADATA_KEYS.flatMap((key): [string, string | number | boolean][] => {
    const value = given[key]
    if (typeof value === 'string') return [[key, truncateWithEllipsis(value, MAX_METADATA_LENGTH)]]
    return typeof value === 'number' || typeof value === 'boolean' ? [[key, value]] : []
  })
  return kept.length > 0 ? Object.fromEntries(kept) : undefined
}
