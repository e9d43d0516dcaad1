import { useEffect, useState } from 'react'
import { createLogger } from '../../../config/logger'
import { useDebounced } from '../../../controllers/useDebounced'
import { useIsOnline } from '../../../controllers/useIsOnline'
import { useKeptLoad } from '../../../controllers/useKeptLoad'
import { useLiveList } from '../../../controllers/useLiveList'
import { useToast } from '../../../providers/ToastProvider'
import { fetchShiftPath } from '../../../services/guardPathService'
import { fetchMyShiftReports } from '../../../services/reportService'
import { describeStoredReport, saveReport } from '../../../services/reports/reportFiles'
import { fetchShiftRecord, findConversationId, NO_RECORD, type ShiftRecord } from '../../../services/shiftRecordService'
import type { ShiftReport } from '../../../types/shiftReport'
import type { GeoPoint } from '../../../types/site'
import type { User } from '../../../types/user'
import { NetworkError } from '../../../utils/errors'
import { formatReportDate } from '../../../utils/reports/reportDateTime'
import { announceSavedReport } from '../../reports/announceSavedReport'

const logger = createLogger('MyReportsView')

const MAX_REPORTS = 100

interface OpenReport extends ShiftRecord {
  report: ShiftReport
  path: GeoPoint[]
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
  // The report of a watch that ended without a line goes out later, and the office corrects hours.
  useLiveList(
    { channelName: `own_reports:${user.id}`, table: 'shift_reports', filter: `guard_id=eq.${user.id}` },
    { list, receive: () => void list.reload() },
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
      setShown({ report, ...(await fetchDetails(report)) })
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
async function fetchDetails(report: ShiftReport): Promise<Omit<OpenReport, 'report'>> {
  const { shiftId } = report
  try {
    const [record, path] = await Promise.all([
      fetchShiftRecord(shiftId, findConversationId(report)),
      fetchShiftPath(shiftId),
    ])
    return { ...record, path }
  } catch (error) {
    logger.error('Failed to load specific report details', error)
    return { ...NO_RECORD, path: [] }
  }
}
