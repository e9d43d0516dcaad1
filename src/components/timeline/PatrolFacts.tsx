import {
  Bell,
  Camera,
  CircleDot,
  MapPin,
  MessageSquare,
  NotebookPen,
  ScanLine,
  ShieldAlert,
  Sparkles,
} from 'lucide-react'
import { type ReactNode, useContext } from 'react'
import type { LogEntry } from '../../types/log'
import { countOf } from '../../utils/countOf'
import { formatDuration } from '../../utils/formatDuration'
import { formatReportDate } from '../../utils/reports/reportDateTime'
import type { Icon } from '../ui/icon'
import { ReportTimeZone, useReportTime } from '../ui/reportTimeZone'
import { readMetadata } from './entryRules'

const DAY = { year: undefined, weekday: 'short', month: 'short' } as const

const DETAIL_LOOKS: Record<string, { icon: Icon; label: string }> = {
  SCAN: { icon: ScanLine, label: 'Checkpoint Scan' },
  SYSTEM: { icon: MapPin, label: 'Check-In' },
  OBSERVATION: { icon: NotebookPen, label: 'Observation' },
  INCIDENT: { icon: ShieldAlert, label: 'Incident' },
  IMAGE: { icon: Camera, label: 'Photo Upload' },
  ANALYSIS: { icon: Sparkles, label: 'AI Analysis' },
  ALERT: { icon: Bell, label: 'Alert' },
  CHAT: { icon: MessageSquare, label: 'Chat' },
}

export function ShiftStartFacts({ entry }: { entry: LogEntry }) {
  const formatClock = useReportTime()
  const timeZone = useContext(ReportTimeZone)
  return (
    <Facts title="Shift Started" siteName={readMetadata(entry).siteName}>
      {formatClock(entry.timestamp)} · {formatReportDate(entry.timestamp, DAY, timeZone)}
    </Facts>
  )
}

export function ShiftEndFacts({ entry }: { entry: LogEntry }) {
  const formatClock = useReportTime()
  const { siteName, shiftDurationMs } = readMetadata(entry)
  const duration = typeof shiftDurationMs === 'number' && shiftDurationMs > 0 ? shiftDurationMs : null
  return (
    <Facts title="Shift Ended" siteName={siteName}>
      {formatClock(entry.timestamp)}
      {duration !== null && (
        <>
          {' · '}
          {formatDuration(duration)}
          <span className="block">
            {formatClock(entry.timestamp - duration)} → {formatClock(entry.timestamp)}
          </span>
        </>
      )}
    </Facts>
  )
}

function Facts({ title, siteName, children }: { title: string; siteName: unknown; children: ReactNode }) {
  return (
    <div>
      <h3 className="font-semibold">{title}</h3>
      <p className="text-muted-foreground">{children}</p>
      {typeof siteName === 'string' && siteName && <p className="text-muted-foreground">{siteName}</p>}
    </div>
  )
}

interface PatrolEventDetail {
  type: string
  timestamp: number
  content: string
}

export function PatrolSummaryFacts({ entry }: { entry: LogEntry }) {
  const formatClock = useReportTime()
  const { patrolStartTime, patrolEndTime, patrolDurationMs, patrolEventCount, patrolEventDetails } = readMetadata(entry)
  const clock = (time: unknown) => (typeof time === 'number' ? formatClock(time) : '--:--')
  const details = Array.isArray(patrolEventDetails) ? (patrolEventDetails as PatrolEventDetail[]) : []
  const eventCount = typeof patrolEventCount === 'number' ? patrolEventCount : 0
  return (
    <div className="space-y-2">
      <h3 className="font-semibold">Patrol Summary</h3>
      <dl className="grid grid-cols-3 gap-px overflow-hidden rounded-lg border bg-border text-center">
        <Cell label="Start">{clock(patrolStartTime)}</Cell>
        <Cell label="End">{clock(patrolEndTime)}</Cell>
        <Cell label="Duration">{typeof patrolDurationMs === 'number' ? formatDuration(patrolDurationMs) : '--'}</Cell>
      </dl>
      {eventCount > 0 && (
        <>
          <p className="text-muted-foreground">{countOf(eventCount, 'event')} logged</p>
          <ul className="space-y-1">
            {details.map(({ type, timestamp, content }) => {
              const { icon: DetailIcon, label } = DETAIL_LOOKS[type] ?? { icon: CircleDot, label: type }
              return (
                <li key={`${timestamp}-${type}-${content}`} className="flex items-start gap-2">
                  <DetailIcon className="mt-0.5 size-3.5 shrink-0 text-success" />
                  <span className="shrink-0 font-mono text-xs leading-5 text-muted-foreground">{clock(timestamp)}</span>
                  <span className="min-w-0 wrap-anywhere">
                    <span className="font-medium">{label}:</span> {content}
                  </span>
                </li>
              )
            })}
          </ul>
        </>
      )}
    </div>
  )
}

function Cell({ label, children }: { label: string; children: ReactNode }) {
  return (
    <div className="bg-card px-2 py-1.5">
      <dt className="text-label text-muted-foreground uppercase">{label}</dt>
      <dd className="font-mono font-semibold">{children}</dd>
    </div>
  )
}
