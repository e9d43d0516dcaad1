import { useEffect, useState } from 'react'
import { HOUR_MS } from '../../../config/constants'
import { createLogger } from '../../../config/logger'
import { useDebounced } from '../../../controllers/useDebounced'
import { useIsOnline } from '../../../controllers/useIsOnline'
import { useKeptLoad } from '../../../controllers/useKeptLoad'
import { useToast } from '../../../providers/ToastProvider'
import { getGuardPathPoints } from '../../../services/guardPathService'
import { describeStoredReport, saveReport } from '../../../services/reportFiles'
import { fetchMyShiftReports } from '../../../services/reportService'
import { fetchSitesById } from '../../../services/siteService'
import { fetchWholeShift } from '../../../services/timelineService'
import type { LogEntry } from '../../../types/log'
import type { ShiftReport } from '../../../types/shiftReport'
import type { GeoPoint, Site } from '../../../types/site'
import type { User } from '../../../types/user'
import { NetworkError } from '../../../utils/errors'
import { formatReportDate } from '../../../utils/reports/reportDateTime'
import { announceSavedReport } from '../../reports/announceSavedReport'

const logger = createLogger('MyReportsView')

const MAX_REPORTS = 100
const USUAL_SHIFT_HOURS = 8

interface OpenReport {
  report: ShiftReport
  logs: LogEntry[]
  path: GeoPoint[]
  /** Missing when it cannot be read, or is gone. */
  site?: Site
}

export function useMyReports(user: User) {
  const [search, setSearch] = useState('')
  const [dates, setDates] = useState({ from: '', to: '' })
  // A year typed by hand passes through "0002".
  const { from, to } = useDebounced(dates)
  const list = useKeptLoad(
    async () => {
      // The client would try for half a minute.
      if (!navigator.onLine) throw new NetworkError()
      return fetchMyShiftReports(user.id, MAX_REPORTS, from || undefined, to || undefined)
    },
    [user.id, from, to],
    'own reports',
  )
  const isOnline = useIsOnline()
  // biome-ignore lint/correctness/useExhaustiveDependencies: only the return of the network asks again.
  useEffect(() => {
    if (isOnline && list.status === 'failed') void list.reload()
  }, [isOnline])

  const [isOpening, setIsOpening] = useState(false)
  const [shown, setShown] = useState<OpenReport | null>(null)
  const toast = useToast()

  return {
    search,
    setSearch,
    dates,
    setDates,
    list,
    /** Whether there may be older ones. */
    isCut: (list.data?.length ?? 0) >= MAX_REPORTS,
    found: (list.data ?? []).filter((report) => matches(report, search)),
    isOpening,
    shown,
    close: () => setShown(null),
    async open(report: ShiftReport) {
      setIsOpening(true)
      setShown({ report, ...(await fetchDetails(user, report)) })
      setIsOpening(false)
    },
    async download(report: ShiftReport) {
      const { id: reportId, guardName, date } = report
      const describe = () => describeStoredReport(report)
      announceSavedReport(toast, await saveReport({ reportId, prefix: 'MyReport', guardName, date, describe }))
    },
  }
}

function matches({ siteName = '', date, guardName }: ShiftReport, search: string): boolean {
  const text = search.toLowerCase()
  return [siteName.toLowerCase(), formatReportDate(date), guardName.toLowerCase()].some((value) => value.includes(text))
}

/** The dialog also opens without them: the report itself is at hand. */
async function fetchDetails(user: User, report: ShiftReport): Promise<Omit<OpenReport, 'report'>> {
  const start = report.shiftStartTime ?? report.date
  const end = report.shiftEndTime ?? start + (report.durationHours || USUAL_SHIFT_HOURS) * HOUR_MS
  try {
    const [logs, path, [site]] = await Promise.all([
      fetchWholeShift(user.id, start, end),
      getGuardPathPoints(user.id, start, end),
      report.siteId ? fetchSitesById([report.siteId]).catch(() => []) : [],
    ])
    return { logs, path, site }
  } catch (error) {
    logger.error('Failed to load specific report details', error)
    return { logs: [], path: [] }
  }
}
