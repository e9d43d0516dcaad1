import { LogAudience, type LogEntry, LogEntryType } from '../../types/log'
import type { GeoPoint } from '../../types/site'
import { readTime } from '../../utils/clock'
import { ONCE_BY_ID, readAnswer } from '../backend/backendAnswers'
import { requireBackendClient } from '../backendClient'
import { areLogWritesSuspended, isLogSchemaMismatch, suspendLogWrites } from './logWriteSuspension'

/** A timeline entry on its way to the backend; `timestamp` in milliseconds. */
export interface NewLogEntry extends Omit<LogEntry, 'location' | 'audience'> {
  userId: string
  siteId: string | null
  location: GeoPoint | null
  audience: LogAudience
  organizationId?: string
  /** Older apps left entries without one. */
  shiftId?: string
}

const AUDIENCE_BY_TYPE: Record<LogEntryType, LogAudience> = {
  CHAT: LogAudience.OFFICER,
  SCAN: LogAudience.ADMIN,
  INCIDENT: LogAudience.BOTH,
  SYSTEM: LogAudience.ADMIN,
  ALERT: LogAudience.BOTH,
  IMAGE: LogAudience.OFFICER,
  ANALYSIS: LogAudience.OFFICER,
  OBSERVATION: LogAudience.BOTH,
  PATROL_SUMMARY: LogAudience.BOTH,
}

export function getDefaultLogAudience(type: LogEntryType): LogAudience {
  return AUDIENCE_BY_TYPE[type] ?? LogAudience.BOTH
}

/** A device clock that was set back since must not put the past into the future. */
export function pastTime(occurredAt = readTime()): number {
  return Math.min(occurredAt, readTime())
}

/** Writes the entry or throws. A second write of the same entry id changes nothing. */
export async function writeLogEntry(entry: NewLogEntry): Promise<void> {
  if (areLogWritesSuspended()) throw new Error('Remote log writes are temporarily disabled')
  try {
    await readAnswer(requireBackendClient().from('log_entries').upsert(toRow(entry), ONCE_BY_ID))
  } catch (error) {
    if (isLogSchemaMismatch(error)) suspendLogWrites()
    throw error
  }
}

function toRow({ location, metadata, ...entry }: NewLogEntry) {
  return {
    id: entry.id,
    user_id: entry.userId,
    site_id: entry.siteId,
    ...(entry.shiftId && { shift_id: entry.shiftId }),
    type: entry.type,
    content: entry.content,
    location_lat: location?.lat ?? null,
    location_lng: location?.lng ?? null,
    location_timestamp: location?.timestamp ? new Date(location.timestamp).toISOString() : null,
    timestamp: new Date(entry.timestamp).toISOString(),
    metadata: metadata ?? null,
    audience: entry.audience,
    ...(entry.organizationId && { organization_id: entry.organizationId }),
    ...(entry.type === LogEntryType.INCIDENT && metadata?.severity ? { severity: metadata.severity } : {}),
  }
}
