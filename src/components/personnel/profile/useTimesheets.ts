import { useRef } from 'react'
import { useLoad } from '../../../controllers/useLoad'
import { useAuth } from '../../../providers/AuthProvider'
import { useToast } from '../../../providers/ToastProvider'
import { fetchAllTimeLogsForUser, fetchTimeLogsForUser } from '../../../services/timeLogService'
import { approveTimeLog } from '../../../services/timesheetService'
import { type TimeLog, TimeLogStatus } from '../../../types/user'
import { putById } from '../../../utils/putById'

const PAGE_SIZE = 20
const LOOKBACK_DAYS = 90

export type Timesheets = ReturnType<typeof useTimesheets>

/** The newest hours of one person, read on page by page. */
export function useTimesheets(userId: string | undefined) {
  const { dbConnected } = useAuth()
  const toast = useToast()
  const held = useRef({ userId, pageCount: 1 })

  const load = useLoad(async () => {
    if (!userId || !dbConnected) return { logs: [], total: 0, hasMore: false }
    if (held.current.userId !== userId) held.current = { userId, pageCount: 1 }
    // All pages again: since the last time, entries may have moved from one to the next.
    const pages = await Promise.all(
      Array.from({ length: held.current.pageCount }, (_, page) =>
        fetchTimeLogsForUser(userId, { limit: PAGE_SIZE, offset: page * PAGE_SIZE, lookbackDays: LOOKBACK_DAYS }),
      ),
    )
    const logs = new Map(pages.flatMap((page) => page.logs.map((log) => [log.id, log])))
    const { total = 0, hasMore = false } = pages.at(-1) ?? {}
    return { logs: [...logs.values()], total, hasMore }
  }, [userId, dbConnected])
  const show = (log: TimeLog) => load.updateData((data) => ({ ...data, logs: putById(data.logs, log) }))

  return {
    load,
    logs: load.data?.logs ?? [],

    /** Also those that the screen does not show: a file that lacks half of the hours does not look it. */
    readAll: async () => (userId && dbConnected ? fetchAllTimeLogsForUser(userId) : []),

    loadMore() {
      if (load.isReloading) return
      held.current.pageCount++
      void load.reload()
    },

    /** Shown at once: whoever approves a month does not wait after each entry. */
    async approve(log: TimeLog) {
      show({ ...log, status: TimeLogStatus.APPROVED })
      try {
        await approveTimeLog(log)
        toast.success('Timesheet Approved', 'Shift marked as approved.')
      } catch {
        show(log)
        // Perhaps the hours have changed: then these are the ones to look at.
        void load.reload()
        toast.error('Approval Failed', 'Could not approve the timesheet. Please try again.')
      }
    },
  }
}
