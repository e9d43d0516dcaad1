import { HOUR_MS } from '../config/constants'
import { IncidentSeverity, type LogEntry, LogEntryType } from '../types/log'
import { readTime } from './clock'

/** Whoever has just called for help may be hiding: the own phone makes no sound by itself. */
export function mayHide(ownLogs: LogEntry[]): boolean {
  const since = readTime() - HOUR_MS
  return ownLogs.some(
    ({ type, metadata, timestamp }) =>
      type === LogEntryType.INCIDENT && metadata?.severity === IncidentSeverity.CRITICAL && timestamp > since,
  )
}
