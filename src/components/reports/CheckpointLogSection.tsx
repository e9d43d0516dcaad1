import { CircleCheck, CircleDashed, MapPin, Nfc, QrCode, ScanLine, TriangleAlert } from 'lucide-react'
import { memo } from 'react'
import type { CheckpointVisits, ReportCheckpointScan } from '../../types/structuredReport'
import { classNames } from '../../utils/classNames'
import { countOf } from '../../utils/countOf'
import { listMissedCheckpoints } from '../../utils/reports/patrolRounds'
import { Badge, type BadgeVariant } from '../ui/Badge'
import type { Icon } from '../ui/icon'
import { Dot } from './reportItems'
import { useReportTime } from './reportTimeZone'
import { ReportCard } from './SectionCard'

const QR_BADGE: { label: string; variant: BadgeVariant; icon: Icon } = { label: 'QR', variant: 'info', icon: QrCode }
const METHOD_BADGES = new Map([
  ['NFC', { label: 'NFC', variant: 'warning' as const, icon: Nfc }],
  ['GPS', { label: 'GPS', variant: 'success' as const, icon: MapPin }],
])

interface CheckpointLogSectionProps {
  checkpoints: ReportCheckpointScan[]
  totalExpected: number
  /** Each checkpoint's visits by round, where the site's checkpoints are known. */
  visits?: CheckpointVisits[]
}

export const CheckpointLogSection = memo(function CheckpointLogSection(props: CheckpointLogSectionProps) {
  const { checkpoints, totalExpected, visits } = props
  const verified = checkpoints.filter((scan) => scan.verified).length
  const missing = totalExpected - verified
  const missedNames = listMissedCheckpoints(visits ?? [])
  return (
    <ReportCard title="Checkpoint Log" icon={ScanLine} aside={`${verified} of ${totalExpected} verified`}>
      {checkpoints.length === 0 && <p className="text-muted-foreground">No checkpoints scanned</p>}
      <ul className="divide-y">
        {visits
          ? // biome-ignore lint/suspicious/noArrayIndexKey: two floors may each have a "Stairwell".
            visits.map((checkpoint, i) => <VisitsRow key={i} checkpoint={checkpoint} />)
          : checkpoints.map((scan) => <CheckpointRow key={`${scan.timestamp} ${scan.name}`} scan={scan} />)}
      </ul>
      {missing > 0 && (
        <p className="mt-4 flex items-center gap-2 rounded-xl bg-warning/10 px-4 py-3 text-sm font-medium text-warning [print-color-adjust:exact]">
          <TriangleAlert className="size-4 shrink-0" />
          <span className="wrap-anywhere">
            {countOf(missing, 'checkpoint')} not scanned during this shift
            {missedNames.length > 0 && `: ${missedNames.join(', ')}`}
          </span>
        </p>
      )}
    </ReportCard>
  )
})

function VisitsRow({ checkpoint: { name, scanMethod, rounds } }: { checkpoint: CheckpointVisits }) {
  const formatTime = useReportTime()
  const { label, variant, icon } = METHOD_BADGES.get(scanMethod) ?? QR_BADGE
  const count = rounds.filter(Boolean).length
  return (
    <li className="break-inside-avoid py-3">
      <div className="flex enlarged:flex-wrap items-center gap-2 sm:gap-3">
        <Dot variant={count > 0 ? 'success' : 'warning'} />
        <span className="min-w-0 enlarged:min-w-3/4 flex-1 font-medium wrap-anywhere">{name}</span>
        <Badge variant={variant} icon={icon}>
          {label}
        </Badge>
        <span
          className={classNames('w-14 text-right text-sm enlarged:w-auto', count === 0 && 'font-semibold text-warning')}
        >
          {count === 0 ? 'Missed' : countOf(count, 'visit')}
        </span>
      </div>
      {count > 0 && (
        <ol className="mt-1 flex flex-wrap gap-x-5 pl-4 text-sm leading-6 text-muted-foreground sm:pl-5">
          {rounds.map((visit, i) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: rounds never move.
            <li key={i}>
              Round {i + 1}{' '}
              <span className={classNames('font-mono', visit && (visit.verified ? 'text-foreground' : 'text-warning'))}>
                {visit ? formatTime(visit.timestamp) : '–'}
              </span>
              {visit?.verified === false && ' unverified'}
            </li>
          ))}
        </ol>
      )}
    </li>
  )
}

function CheckpointRow({ scan }: { scan: ReportCheckpointScan }) {
  const formatTime = useReportTime()
  const { label, variant, icon } = METHOD_BADGES.get(scan.scanMethod) ?? QR_BADGE
  const StatusIcon = scan.verified ? CircleCheck : CircleDashed
  return (
    <li className="flex min-h-12 break-inside-avoid items-center gap-2 py-2 sm:gap-3">
      <Dot variant={scan.verified ? 'success' : 'warning'} />
      <span className="min-w-0 flex-1 font-medium wrap-anywhere">{scan.name}</span>
      <Badge variant={variant} icon={icon}>
        {label}
      </Badge>
      <span className="w-18 text-right font-mono text-sm text-muted-foreground">{formatTime(scan.timestamp)}</span>
      <StatusIcon
        aria-label={scan.verified ? 'Verified' : 'Missed'}
        className={scan.verified ? 'size-4.5 text-success' : 'size-4.5 text-warning'}
      />
    </li>
  )
}
