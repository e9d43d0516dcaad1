import { createLogger } from '../config/logger'
import { type TimeLog, TimeLogStatus } from '../types/user'
import { splitIntoBatches } from '../utils/batches'
import { groupBy } from '../utils/groupBy'
import { expectChange, logFailure, MAX_IDS_PER_REQUEST } from './backend/backendAnswers'
import { requireBackendClient } from './backendClient'
import { mapTimeLogRow, readTimeLogs, toZonedDateKey, windowStart } from './timeLogService'

// What the office does with people's hours, apart from what every phone loads.

const logger = createLogger('UserService')

const RECENT_TIME_LOG_DAYS = 90
const RECENT_TIME_LOGS_PER_USER = 25
const RECENT_TIME_LOG_MIN_ROWS = 1000
const RECENT_TIME_LOG_MAX_ROWS = 5000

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
