import { Check, Pencil } from 'lucide-react'
import { type TimeLog, TimeLogStatus } from '../../../types/user'
import { formatReportTime, nameChangedClocks, nameClock } from '../../../utils/reports/reportDateTime'
import { describeUnrecordedEnd } from '../../../utils/reports/unrecordedEnd'
import { readSiteName } from '../../officer/shifts/shiftLogStats'
import { Badge } from '../../ui/Badge'
import { Button, IconButton } from '../../ui/Button'
import { Card } from '../../ui/Card'
import { PendingState } from '../../ui/PendingState'
import { formatWorkedTime } from './timesheetTimes'
import type { Timesheets } from './useTimesheets'

interface TimesheetCardProps {
  timesheets: Timesheets
  onAdjust: (log: TimeLog) => void
}

export function TimesheetCard({ timesheets, onAdjust }: TimesheetCardProps) {
  const { load, logs } = timesheets
  return (
    <Card isFlush title="Recent Timesheets">
      <PendingState load={load} label="Loading history..." message="Could not load timesheets." />
      {load.status === 'loaded' && logs.length === 0 && (
        <p className="px-5 py-10 text-center text-sm text-muted-foreground">No logs recorded in the last 90 days.</p>
      )}
      <ul className="divide-y">
        {logs.map((log) => (
          <TimesheetRow
            key={log.id}
            log={log}
            onApprove={() => void timesheets.approve(log)}
            onAdjust={() => onAdjust(log)}
          />
        ))}
      </ul>
      {load.data?.hasMore && (
        <div className="border-t p-2 text-center">
          <Button variant="ghost" isBusy={load.isReloading} onClick={timesheets.loadMore}>
            Load More Activity ({logs.length} of {load.data.total})
          </Button>
        </div>
      )}
    </Card>
  )
}

const STATUS_VARIANTS = { APPROVED: 'success', ADJUSTED: 'warning', PENDING: 'neutral' } as const

interface TimesheetRowProps {
  log: TimeLog
  onApprove: () => void
  onAdjust: () => void
}

function TimesheetRow({ log, onApprove, onAdjust }: TimesheetRowProps) {
  const date = new Date(log.date)
  const month = MONTH.format(date)
  const formatTime = (time: number) => (time ? formatReportTime(time, undefined, log.timeZone) : '—')
  const lastTime = log.endTime || log.startTime
  const [startClock] = nameChangedClocks(log.startTime, lastTime, log.timeZone)
  const [start, end] = [formatTime(log.startTime), formatTime(log.endTime)]
  const subject = `${date.getDate()} ${month}, ${start} - ${end}`
  const siteName = readSiteName(log)
  const unrecordedEnd = describeUnrecordedEnd(log)
  return (
    <li className="flex min-h-16 items-center gap-4 px-4 py-2 text-sm sm:min-h-11 sm:px-5 sm:py-1">
      <p className="w-10 shrink-0 text-center leading-tight sm:flex sm:w-14 sm:items-baseline sm:justify-end sm:gap-1.5">
        <span className="block font-mono text-lg font-semibold sm:text-sm">{date.getDate()}</span>
        <span className="text-muted-foreground">{month}</span>
      </p>
      <div className="flex min-w-0 flex-1 flex-wrap items-center gap-x-4 gap-y-0.5 font-mono">
        <span className="min-w-18 font-semibold">{formatWorkedTime(log)}</span>
        <span className="text-muted-foreground max-sm:tracking-tighter">
          {start}
          {startClock} - {end}
          {nameClock(lastTime, log.timeZone)}
        </span>
        <span className="flex w-full flex-wrap items-center gap-x-4 gap-y-0.5 font-sans">
          <span className="flex min-w-18">
            <Badge size="sm" variant={STATUS_VARIANTS[log.status]}>
              {log.status}
            </Badge>
          </span>
          {siteName && <span className="wrap-anywhere">{siteName}</span>}
        </span>
        {unrecordedEnd && <span className="font-sans text-warning">{unrecordedEnd}</span>}
        {log.approvedMs && log.status === TimeLogStatus.PENDING && (
          <span className="font-sans text-muted-foreground">
            {formatWorkedTime({ ...log, endTime: log.startTime + log.approvedMs })} already approved
          </span>
        )}
      </div>
      <div className="flex shrink-0 items-center gap-1">
        {log.status === TimeLogStatus.PENDING && (
          <Button
            icon={Check}
            size="sm"
            title="Approve timesheet"
            aria-label={`Approve timesheet ${subject}`}
            onClick={onApprove}
            className="text-success!"
          >
            <span className="max-sm:hidden">Approve</span>
          </Button>
        )}
        <IconButton icon={Pencil} size="sm" label="Edit timesheet" subject={subject} onClick={onAdjust} />
      </div>
    </li>
  )
}

const MONTH = new Intl.DateTimeFormat(undefined, { month: 'short' })
