import { MapPin, Nfc, QrCode, ScanLine, TriangleAlert } from 'lucide-react'
import { Fragment, memo, type ReactNode } from 'react'
import type { CheckpointVisits, StructuredReportData } from '../../types/structuredReport'
import { classNames } from '../../utils/classNames'
import { countOf } from '../../utils/countOf'
import { COUNTED_ONCE, tellColleagueScans } from '../../utils/reports/compliance'
import { listMissedCheckpoints } from '../../utils/reports/patrolRounds'
import { Badge, type BadgeVariant } from '../ui/Badge'
import type { Icon } from '../ui/icon'
import { useReportTime } from '../ui/reportTimeZone'
import { Dot } from './reportItems'
import { ReportCard } from './SectionCard'

const QR_BADGE: { label: string; variant: BadgeVariant; icon: Icon } = { label: 'QR', variant: 'info', icon: QrCode }
const METHOD_BADGES = new Map([
  ['NFC', { label: 'NFC', variant: 'warning' as const, icon: Nfc }],
  ['GPS', { label: 'GPS', variant: 'success' as const, icon: MapPin }],
])

interface CheckpointLogProps extends Pick<StructuredReportData, 'checkpoints' | 'visits' | 'scannedByColleagues'> {
  lateness?: ReactNode
}

export const CheckpointLogSection = memo(function CheckpointLogSection({
  checkpoints,
  visits,
  scannedByColleagues,
  lateness,
}: CheckpointLogProps) {
  const verified = checkpoints.filter((scan) => scan.verified).length
  const missed = listMissedCheckpoints(visits)
  return (
    <ReportCard
      title="Checkpoint Log"
      icon={ScanLine}
      aside={visits.length > 0 && `${verified} of ${visits.length} verified`}
    >
      {checkpoints.length === 0 && !scannedByColleagues && (
        <p className="text-muted-foreground">No checkpoints scanned</p>
      )}
      <ul className="divide-y">
        {visits.map((checkpoint, i) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: two floors may each have a "Stairwell".
          <VisitsRow key={i} checkpoint={checkpoint} />
        ))}
      </ul>
      {missed.length > 0 && (
        <p className="mt-4 flex items-center gap-2 rounded-xl bg-warning/10 px-4 py-3 text-sm font-medium text-warning [print-color-adjust:exact]">
          <TriangleAlert className="size-4 shrink-0" />
          <span className="wrap-anywhere">
            {countOf(missed.length, 'checkpoint')} not scanned during this shift: {missed.join(', ')}
          </span>
        </p>
      )}
      {missed.length > 0 && <p className="mt-2 text-sm text-muted-foreground">{COUNTED_ONCE}</p>}
      {scannedByColleagues && (
        <p className="mt-2 text-sm wrap-anywhere text-muted-foreground">{tellColleagueScans(scannedByColleagues)}</p>
      )}
      {lateness && <p className="mt-2 text-sm text-muted-foreground">{lateness}</p>}
    </ReportCard>
  )
})

function VisitsRow({ checkpoint: { name, scanMethod, rounds } }: { checkpoint: CheckpointVisits }) {
  const formatTime = useReportTime()
  const { label, variant, icon } = METHOD_BADGES.get(scanMethod) ?? QR_BADGE
  const count = rounds.flat().length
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
          {rounds.map((round, i) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: rounds never move.
            <li key={i}>
              Round {i + 1}{' '}
              {round.map(({ timestamp, doubt }, n) => (
                <Fragment key={timestamp}>
                  {n > 0 && ', '}
                  <span className={classNames('font-mono', doubt ? 'text-warning' : 'text-foreground')}>
                    {formatTime(timestamp)}
                  </span>
                  {doubt && ` unverified, ${doubt}`}
                </Fragment>
              ))}
              {round.length === 0 && <span className="font-mono">–</span>}
            </li>
          ))}
        </ol>
      )}
    </li>
  )
}
