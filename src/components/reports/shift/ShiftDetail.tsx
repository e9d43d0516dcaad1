import { Download, Mail } from 'lucide-react'
import { useState } from 'react'
import { classNames } from '../../../utils/classNames'
import { Badge } from '../../ui/Badge'
import { Button } from '../../ui/Button'
import { FullScreenPanel } from '../../ui/Dialog'
import { Notice } from '../../ui/Notice'
import { ReportEmailModal } from '../ReportEmailModal'
import type { ShiftDetailModalProps } from '../ShiftDetailModal'
import { EndOfWatchPanel } from './EndOfWatchPanel'
import { ShiftMapPanel } from './ShiftMapPanel'
import { ShiftMetricsPanel } from './ShiftMetricsPanel'
import { ShiftSidePanel } from './ShiftSidePanel'
import { SCORE_LOOKS, scoreBand, tierLabel } from './scoreBand'
import { describeShift, formatOriginalTimes } from './shiftWords'
import { useEndOfWatch } from './useEndOfWatch'
import { useShiftDelivery } from './useShiftDelivery'
import { useShiftFigures } from './useShiftFigures'

export interface ShiftDetailProps extends Omit<ShiftDetailModalProps, 'guard' | 'timeZone'> {
  guard: NonNullable<ShiftDetailModalProps['guard']>
  /** Where the report was mailed last. */
  recipient: string
  setRecipient: (recipient: string) => void
}

export function ShiftDetail(props: ShiftDetailProps) {
  const { isOpen, onClose, guard, isEndShiftContext = false, isCorrected, correctionReason } = props
  const endOfWatch = useEndOfWatch(props)
  const facts = useShiftFigures(props, endOfWatch.fetchedPings)
  const { email, download } = useShiftDelivery(props, facts)
  const [arePingsShown, setArePingsShown] = useState(false)
  const { finalScore, tier } = facts.figures.verification
  const look = SCORE_LOOKS[scoreBand(finalScore)]

  return (
    <FullScreenPanel
      isOpen={isOpen}
      onClose={onClose}
      title={guard.name}
      description={describeShift(props, facts)}
      closeLabel="Close shift details"
      isFlush
    >
      <div className="flex flex-col lg:h-full">
        <div className="flex shrink-0 flex-wrap items-center gap-x-4 gap-y-2 border-b px-4 py-2">
          <p className="text-label text-primary uppercase">
            {isEndShiftContext ? 'End of Watch Report' : 'Officer Verification Report'}
          </p>
          {isCorrected && <Badge variant="warning">Corrected</Badge>}
          <p className="flex items-center gap-2">
            <Badge variant={look.badge}>{tierLabel(tier)}</Badge>
            <span className={classNames('font-mono text-lg font-semibold', look.text)}>{finalScore}</span>
            <span className="-ml-2 font-mono text-sm text-muted-foreground">/100</span>
          </p>
          {!isEndShiftContext && (
            <div className="ml-auto flex flex-wrap gap-2 max-sm:w-full max-sm:*:flex-1">
              <Button size="sm" icon={Mail} onClick={email.toggle}>
                Email Report
              </Button>
              <Button size="sm" icon={Download} isBusy={download.isBusy} onClick={download.run}>
                Download Report
              </Button>
            </div>
          )}
        </div>
        {isCorrected && (
          <Notice tone="warning" title="Times Corrected" className="m-4 mb-0 shrink-0">
            <p>{formatOriginalTimes(props, facts.timeZone)}</p>
            {correctionReason && <p className="italic">{correctionReason}</p>}
          </Notice>
        )}
        <div className="min-h-0 flex-1 lg:flex">
          <div
            className={classNames(
              'min-w-0 space-y-4 p-4 lg:overflow-y-auto',
              isEndShiftContext ? 'lg:w-105 lg:shrink-0' : 'lg:flex-1',
            )}
          >
            <ShiftMapPanel
              {...props}
              facts={facts}
              isLoading={endOfWatch.isLoadingPings}
              onTogglePings={() => setArePingsShown(!arePingsShown)}
            />
            {!isEndShiftContext && <ShiftMetricsPanel facts={facts} />}
          </div>
          <div
            className={classNames(
              'flex min-w-0 flex-col border-t lg:min-h-0 lg:border-t-0 lg:border-l',
              isEndShiftContext ? 'lg:flex-1' : 'lg:w-100 lg:shrink-0',
            )}
          >
            <ShiftSidePanel
              facts={facts}
              arePingsShown={arePingsShown}
              onShowPings={setArePingsShown}
              report={isEndShiftContext ? { shift: props, endOfWatch } : undefined}
            />
            {isEndShiftContext && <EndOfWatchPanel shift={props} facts={facts} endOfWatch={endOfWatch} />}
          </div>
        </div>
      </div>
      {email.isOpen && (
        <ReportEmailModal
          subtitle={`${guard.name} — ${props.siteName || 'Unknown Site'}`}
          recipient={props.recipient}
          onChangeRecipient={props.setRecipient}
          isSending={email.isBusy}
          onSend={email.run}
          onClose={email.toggle}
        />
      )}
    </FullScreenPanel>
  )
}
