import { DAY_MS } from '../config/constants'
import { createLogger } from '../config/logger'
import { type TimeLog, type TimeLogPage, TimeLogStatus } from '../types/user'
import { splitIntoBatches } from '../utils/batches'
import { groupBy } from '../utils/groupBy'
import { parseDateKey } from '../utils/reports/reportDateTime'
import { toMilliseconds } from '../utils/storedTime'
import {
  expectChange,
  isMissingColumn,
  logFailure,
  MAX_IDS_PER_REQUEST,
  readAnswer,
  toBackendError,
} from './backend/backendAnswers'
import { requireBackendClient } from './backendClient'

const logger = createLogger('UserService')

const MAX_PAGE_SIZE = 100
const RECENT_TIME_LOG_DAYS = 90
const RECENT_TIME_LOGS_PER_USER = 25
const RECENT_TIME_LOG_MIN_ROWS = 1000
const RECENT_TIME_LOG_MAX_ROWS = 5000

const BASE_COLUMNS = 'id, user_id, date, start_time, end_time, status'

export interface TimeLogRow {
  id: string
  user_id: string
  date: string
  start_time: string
  end_time: string | null
  status: TimeLogStatus
  metadata?: Record<string, unknown> | null
}

export function mapTimeLogRow(row: TimeLogRow): TimeLog {
  return {
    id: row.id,
    date: parseDateKey(row.date).getTime(),
    startTime: Date.parse(row.start_time),
    endTime: toMilliseconds(row.end_time) ?? 0,
    status: row.status,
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
): Promise<void> {
  const timeLogs = requireBackendClient().from('time_logs')
  const row = {
    user_id: userId,
    date: toZonedDateKey(startTime, timeZone),
    start_time: new Date(startTime).toISOString(),
    end_time: new Date(endTime).toISOString(),
    status: TimeLogStatus.PENDING,
  }
  const insertion = readAnswer(timeLogs.upsert(row, { onConflict: 'shift_id', ignoreDuplicates: true }))
  await logFailure(logger, 'Error creating time log:', insertion)
}

export async function updateTimeLog(
  timeLogId: string,
  changes: Partial<Pick<TimeLog, 'status' | 'startTime' | 'endTime'>>,
  timeZone?: string,
): Promise<void> {
  const timeLogs = requireBackendClient().from('time_logs')
  const { status, startTime, endTime } = changes
  const values = {
    ...(status && { status }),
    ...(startTime !== undefined && {
      start_time: new Date(startTime).toISOString(),
      date: toZonedDateKey(startTime, timeZone),
    }),
    ...(endTime !== undefined && { end_time: new Date(endTime).toISOString() }),
  }
  const update = timeLogs.update(values, { count: 'exact' }).eq('id', timeLogId)
  await logFailure(logger, 'Error updating time log:', expectChange(update))
}

/** Approves hours as they were shown: ones that were changed since, as by a late report, are refused. */
export async function approveTimeLog({ id, startTime, endTime }: TimeLog): Promise<void> {
  const approval = requireBackendClient()
    .from('time_logs')
    .update({ status: TimeLogStatus.APPROVED }, { count: 'exact' })
    .eq('id', id)
    // The database keeps parts of milliseconds, which the app does not know.
    .gte('start_time', new Date(startTime).toISOString())
    .lt('start_time', new Date(startTime + 1).toISOString())
  const asShown = endTime
    ? approval.gte('end_time', new Date(endTime).toISOString()).lt('end_time', new Date(endTime + 1).toISOString())
    : approval.is('end_time', null)
  await logFailure(logger, 'Error approving time log:', expectChange(asShown))
}

export async function fetchTimeLogsForUser(
  userId: string,
  { limit, offset = 0, lookbackDays }: { limit: number; offset?: number; lookbackDays: number },
): Promise<TimeLogPage> {
  const client = requireBackendClient()
  const pageSize = Math.min(limit, MAX_PAGE_SIZE)
  const reading = readTimeLogs(
    (columns) =>
      client
        .from('time_logs')
        .select(columns, { count: 'exact' })
        .eq('user_id', userId)
        .gte('date', windowStart(lookbackDays))
        .order('date', { ascending: false })
        .order('start_time', { ascending: false })
        .range(offset, offset + pageSize - 1),
    `for user ${userId}`,
  )
  const { rows, total } = await logFailure(logger, `Error fetching time logs for user ${userId}:`, reading)
  return { logs: rows.map(mapTimeLogRow), total, hasMore: offset + pageSize < total }
}

/** However many there are, newest first. */
export async function fetchAllTimeLogsForUser(userId: string, lookbackDays: number): Promise<TimeLog[]> {
  const logs = new Map<string, TimeLog>()
  for (let offset = 0, hasMore = true; hasMore; offset += MAX_PAGE_SIZE) {
    const page = await fetchTimeLogsForUser(userId, { limit: MAX_PAGE_SIZE, offset, lookbackDays })
    for (const log of page.logs) logs.set(log.id, log)
    hasMore = page.hasMore
  }
  return [...logs.values()]
}

/** The newest entries of the last 90 days by user id, at most 25 each; users without entries have no key. */
export async function fetchRecentTimeLogsForUsers(userIds: string[]): Promise<Map<string, TimeLog[]>> {
  const client = requireBackendClient()
  const ids = [...new Set(userIds.filter(Boolean))]
  const rowLimit = Math.min(
    Math.max(ids.length * RECENT_TIME_LOGS_PER_USER, RECENT_TIME_LOG_MIN_ROWS),
    RECENT_TIME_LOG_MAX_ROWS,
  )
  const reading = splitIntoBatches(ids, MAX_IDS_PER_REQUEST).map((batch) =>
    readTimeLogs((columns) =>
      client
        .from('time_logs')
        .select(columns)
        .in('user_id', batch)
        .gte('date', windowStart(RECENT_TIME_LOG_DAYS))
        .order('date', { ascending: false })
        .order('start_time', { ascending: false })
        .limit(rowLimit),
    ),
  )
  const answers = await logFailure(logger, 'Error fetching recent time logs:', Promise.all(reading))
  const rowsByUser = groupBy(
    answers.flatMap((answer) => answer.rows),
    (row) => row.user_id,
  )
  return new Map([...rowsByUser].map(([userId, rows]) => [userId, keepNewest(rows.map(mapTimeLogRow))]))
}

function keepNewest(logs: TimeLog[]): TimeLog[] {
  return logs.sort((a, b) => b.startTime - a.startTime).slice(0, RECENT_TIME_LOGS_PER_USER)
}

/** Calendar date (UTC) `days` ago. */
function windowStart(days: number): string {
  return new Date(Date.now() - days * DAY_MS).toISOString().slice(0, 10)
}

type TimeLogQuery = (columns: string) => PromiseLike<{
  data: unknown
  error: { message: string; code?: string } | null
  count: number | null
  status: number
}>

/** Older databases lack the column `metadata`: then the entries are read without it. */
async function readTimeLogs(query: TimeLogQuery, whose = ''): Promise<{ rows: TimeLogRow[]; total: number }> {
  let answer = await query(`${BASE_COLUMNS}, metadata`)
  if (isMissingColumn(answer.error) && answer.error?.message.includes('metadata')) {
    logger.warn(`metadata column missing in time_logs, falling back to base fetch ${whose}`.trim())
    answer = await query(BASE_COLUMNS)
  }
  if (answer.error) throw toBackendError(answer.error, answer.status)
  return { rows: answer.data as TimeLogRow[], total: answer.count ?? 0 }
}
