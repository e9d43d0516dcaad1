import { Clock } from 'lucide-react'
import { useMemo, useState } from 'react'
import { MINUTE_MS } from '../../config/constants'
import { useIsOnline } from '../../controllers/useIsOnline'
import { useLoad } from '../../controllers/useLoad'
import { useNow } from '../../controllers/useNow'
import { useAuth } from '../../providers/AuthProvider'
import { type TimeLog, TimeLogStatus, type User } from '../../types/user'
import { readTime } from '../../utils/clock'
import { countOf } from '../../utils/countOf'
import { formatReportTime, nameChangedClocks } from '../../utils/reports/reportDateTime'
import { Badge, type BadgeVariant } from '../ui/Badge'
import { EmptyState } from '../ui/EmptyState'
import { FailedState } from '../ui/FailedState'
import { LoadingState } from '../ui/LoadingState'
import { Metric, MetricStrip } from '../ui/MetricStrip'
import { SearchInput } from '../ui/SearchInput'
import { TabGroup } from '../ui/TabGroup'
import { useGrowingList } from '../ui/useGrowingList'
import {
  computeShiftLogStats,
  formatLength,
  readSiteName,
  type ShiftLogFilter,
  selectShiftLogs,
} from './shifts/shiftLogStats'

const FILTERS = [
  { id: 'ALL', label: 'All' },
  { id: 'APPROVED', label: 'Approved' },
  { id: 'PENDING', label: 'Pending' },
  { id: 'ADJUSTED', label: 'Adjusted' },
]
const STATUS_VARIANTS: Record<string, BadgeVariant> = {
  [TimeLogStatus.APPROVED]: 'success',
  [TimeLogStatus.ADJUSTED]: 'warning',
}
const NO_LOGS: TimeLog[] = []
const MONTH = new Intl.DateTimeFormat(undefined, { month: 'short' })

/** The officer's own hours, as the agency counts them; the user's record keeps them up to date. */
export function ShiftLogTab({ user }: { user: User }) {
  const { dbConnected, reloadTimeLogs } = useAuth()
  const isOnline = useIsOnline()
  // A record without hours may also be one whose hours could not be read. Later ones come into it by themselves.
  // biome-ignore lint/correctness/useExhaustiveDependencies: only another person or link makes the question worth asking.
  const answer = useLoad(async () => {
    if (dbConnected && !user.timeLogs) await reloadTimeLogs()
  }, [user.id, isOnline])
  const timeLogs = user.timeLogs ?? (answer.status === 'loaded' ? NO_LOGS : null)

  return (
    <div className="flex flex-col gap-4">
      <h1 className="sr-only">Shift Log</h1>
      <Figures timeLogs={timeLogs} />
      {timeLogs ? (
        <ShiftList timeLogs={timeLogs} />
      ) : answer.status === 'failed' ? (
        <FailedState error={answer.error} onRetry={answer.reload} />
      ) : (
        <LoadingState />
      )}
    </div>
  )
}

/** Dashes while the hours are not known. */
function Figures({ timeLogs }: { timeLogs: TimeLog[] | null }) {
  const now = useNow(MINUTE_MS, readTime)
  const stats = timeLogs && computeShiftLogStats(timeLogs, now)
  const hours = (value: string | null | undefined) => (value ? { value, unit: 'h' } : { value: '—' })
  return (
    <MetricStrip>
      <Metric label="This Week" {...hours(stats?.weekHours)} note={stats && countOf(stats.weekShifts, 'shift')} />
      <Metric label="This Month" {...hours(stats?.monthHours)} note={stats && countOf(stats.monthShifts, 'shift')} />
      <Metric label="Total Shifts" value={stats?.totalShifts ?? '—'} note="last 3 months" />
      <Metric label="Avg Duration" {...hours(stats?.avgHours)} note="per shift" />
    </MetricStrip>
  )
}

function ShiftList({ timeLogs }: { timeLogs: TimeLog[] }) {
  const [search, setSearch] = useState('')
  const [filter, setFilter] = useState<ShiftLogFilter>('ALL')
  const shown = useMemo(() => selectShiftLogs(timeLogs, filter, search), [timeLogs, filter, search])
  const { shownCount, growMark } = useGrowingList(shown.length, `${filter} ${search}`)
  return (
    <>
      <div className="flex flex-wrap items-center gap-3">
        <SearchInput
          value={search}
          onChange={setSearch}
          placeholder="Search shifts..."
          className="min-w-[min(100%,15rem)] flex-1 basis-60"
        />
        <TabGroup
          scrollable
          options={FILTERS}
          value={filter}
          onChange={(id) => setFilter(id as ShiftLogFilter)}
          className="w-full sm:w-auto"
        />
      </div>
      {shown.length === 0 ? (
        <EmptyState
          icon={Clock}
          title="No shifts found"
          description={
            timeLogs.length === 0 ? 'Your completed shifts will appear here.' : 'No shifts match your search criteria.'
          }
        />
      ) : (
        <ul className="divide-y overflow-clip rounded-xl border bg-card">
          {shown.slice(0, shownCount).map((log) => (
            <ShiftRow key={log.id} log={log} />
          ))}
        </ul>
      )}
      {growMark}
    </>
  )
}

function ShiftRow({ log }: { log: TimeLog }) {
  // Both as at the site, like the report and the office's timesheet.
  const day = new Date(log.date)
  const siteName = readSiteName(log)
  const formatClock = (time: number) => (time ? formatReportTime(time, undefined, log.timeZone) : '?')
  const [before, after] = nameChangedClocks(log.startTime || log.endTime, log.endTime || log.startTime, log.timeZone)
  return (
    <li className="flex min-h-16 items-center gap-3 px-3 py-2.5 sm:gap-4 sm:px-4">
      <p className="w-9 shrink-0 text-center">
        <span className="block font-mono text-lg leading-5 font-semibold">{day.getDate()}</span>
        <span className="text-label text-muted-foreground uppercase">{MONTH.format(day)}</span>
      </p>
      <div className="min-w-0 flex-1">
        {siteName && <p className="line-clamp-2 text-sm font-semibold wrap-anywhere">{siteName}</p>}
        <p className="flex flex-wrap items-center gap-x-3 text-sm text-muted-foreground">
          <span className="font-mono">
            {formatClock(log.startTime)}
            {before} — {formatClock(log.endTime)}
            {after}
          </span>
          {log.metadata?.autoEnded === true && (
            <Badge size="sm" variant="warning">
              Auto
            </Badge>
          )}
          {log.approvedMs && (
            <span>{formatLength({ ...log, endTime: log.startTime + log.approvedMs })} already approved</span>
          )}
        </p>
      </div>
      <div className="flex shrink-0 flex-col items-end gap-1">
        <span className="font-mono text-sm font-semibold">{formatLength(log)}</span>
        <Badge size="sm" variant={STATUS_VARIANTS[log.status] ?? 'neutral'}>
          {log.status}
        </Badge>
      </div>
    </li>
  )
}
