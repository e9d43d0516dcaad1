import { DAY_MS, HOUR_MS } from '../config/constants'
import { createLogger } from '../config/logger'
import { type TimeLog, type TimeLogPage, TimeLogStatus } from '../types/user'
import { parseDateKey } from '../utils/reports/reportDateTime'
import { toMilliseconds } from '../utils/storedTime'
import { isMissingColumn, logFailure, readAnswer, toBackendError } from './backend/backendAnswers'
import { requireBackendClient } from './backendClient'

const logger = createLogger('UserService')

const MAX_PAGE_SIZE = 100

const BASE_COLUMNS = 'id, user_id, date, start_time, end_time, status'
/** Hours are told on the clocks of the place where they were worked, as in the shift's report. */
const TIME_ZONE = 'shifts!shift_id(timezone)'

export interface TimeLogRow {
  id: string
  user_id: string
  date: string
  start_time: string
  end_time: string | null
  status: TimeLogStatus
  approved_hours?: number
  metadata?: Record<string, unknown> | null
  shifts?: { timezone: string | null } | null
}

export function mapTimeLogRow(row: TimeLogRow): TimeLog {
  const timeZone = row.shifts?.timezone
  const approvedMs = row.status === TimeLogStatus.PENDING ? Math.round((row.approved_hours ?? 0) * HOUR_MS) : 0
  return {
    id: row.id,
    date: parseDateKey(row.date).getTime(),
    startTime: Date.parse(row.start_time),
    endTime: toMilliseconds(row.end_time) ?? 0,
    status: row.status,
    ...(approvedMs > 0 && { approvedMs }),
    ...(timeZone && { timeZone }),
    ...(row.metadata && { metadata: row.metadata }),
  }
}

/** The calendar date (YYYY-MM-DD) of an instant in a zone, or on the device. */
export function toZonedDateKey(time: number, timeZone?: string): string {
  const format = new Intl.DateTimeFormat('en-CA', { timeZone, year: 'numeric', month: '2-digit', day: '2-digit' })
  return format.format(time)
}

/** Writes a worked stretch; one that is already recorded with the same start stays as it is. */
export async function createTimeLog(
  userId: string,
  startTime: number,
  endTime: number,
  timeZone?: string,
  shiftId?: string,
): Promise<void> {
  const timeLogs = requireBackendClient().from('time_logs')
  const row = {
    user_id: userId,
    shift_id: shiftId,
    date: toZonedDateKey(startTime, timeZone),
    start_time: new Date(startTime).toISOString(),
    end_time: new Date(endTime).toISOString(),
    status: TimeLogStatus.PENDING,
  }
  const insertion = readAnswer(timeLogs.upsert(row, { onConflict: 'shift_id', ignoreDuplicates: true }))
  await logFailure(logger, 'Error creating time log:', insertion)
}

/** Without `lookbackDays`, entries of any age; with it, older ones only while they wait for approval. */
export async function fetchTimeLogsForUser(
  userId: string,
  { limit, offset = 0, lookbackDays }: { limit: number; offset?: number; lookbackDays?: number },
): Promise<TimeLogPage> {
  const client = requireBackendClient()
  const pageSize = Math.min(limit, MAX_PAGE_SIZE)
  const reading = readTimeLogs(
    (columns) =>
      client
        .from('time_logs')
        .select(`${columns}, ${TIME_ZONE}`, { count: 'exact' })
        .eq('user_id', userId)
        .or(`date.gte.${lookbackDays ? windowStart(lookbackDays) : '-infinity'},status.eq.PENDING`)
        .order('date', { ascending: false })
        .order('start_time', { ascending: false })
        .range(offset, offset + pageSize - 1),
    `for user ${userId}`,
  )
  const { rows, total } = await logFailure(logger, `Error fetching time logs for user ${userId}:`, reading)
  return { logs: rows.map(mapTimeLogRow), total, hasMore: offset + pageSize < total }
}

/** However many there are, newest first; see `fetchTimeLogsForUser`. */
export async function fetchAllTimeLogsForUser(userId: string, lookbackDays?: number): Promise<TimeLog[]> {
  const logs = new Map<string, TimeLog>()
  for (let offset = 0, hasMore = true; hasMore; offset += MAX_PAGE_SIZE) {
    const page = await fetchTimeLogsForUser(userId, { limit: MAX_PAGE_SIZE, offset, lookbackDays })
    for (const log of page.logs) logs.set(log.id, log)
    hasMore = page.hasMore
  }
  return [...logs.values()]
}

/** Calendar date (UTC) `days` ago. */
export function windowStart(days: number): string {
  return new Date(Date.now() - days * DAY_MS).toISOString().slice(0, 10)
}

type TimeLogQuery = (columns: string) => PromiseLike<{
  data: unknown
  error: { message: string; code?: string } | null
  count: number | null
  status: number
}>

/** Older databases lack the column `metadata`: then the entries are read with the first columns alone. */
export async function readTimeLogs(query: TimeLogQuery, whose = ''): Promise<{ rows: TimeLogRow[]; total: number }> {
  let answer = await query(`${BASE_COLUMNS}, metadata, approved_hours`)
  if (isMissingColumn(answer.error) && answer.error?.message.includes('metadata')) {
    logger.warn(`metadata column missing in time_logs, falling back to base fetch ${whose}`.trim())
    answer = await query(BASE_COLUMNS)
  }
  if (answer.error) throw toBackendError(answer.error, answer.status)
  return { rows: answer.data as TimeLogRow[], total: answer.count ?? 0 }
}
