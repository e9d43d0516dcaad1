import { LogOut } from 'lucide-react'
import { useState } from 'react'
import type { LogEntry } from '../../types/log'
import type { MapGuard } from '../../types/maps'
import type { Checkpoint } from '../../types/site'
import { classNames } from '../../utils/classNames'
import { formatDistance } from '../../utils/distance'
import { formatScore } from '../../utils/reports/compliance'
import { formatReportDateTime } from '../../utils/reports/reportDateTime'
import { Button } from '../ui/Button'
import { Field } from '../ui/Field'
import { Input } from '../ui/Input'
import { Metric, MetricStrip } from '../ui/MetricStrip'
import { Notice } from '../ui/Notice'
import { Sheet } from '../ui/Sheet'
import { TabGroup } from '../ui/TabGroup'
import { useBackToClose } from '../ui/useBackToClose'
import { ReportPreview } from './endShift/ReportPreview'
import { ShiftPathMap } from './endShift/ShiftPathMap'
import { ShiftSummary } from './endShift/ShiftSummary'
import { type OpenEndShiftSheetProps, useEndShift } from './endShift/useEndShift'
import { useUnsentSheets } from './endShift/useUnsentSheets'

interface EndShiftSheetProps
  extends Omit<OpenEndShiftSheetProps, 'guard' | 'logs' | 'checkpoints' | 'otherOfficersOnSite'>,
    Partial<Pick<OpenEndShiftSheetProps, 'logs' | 'checkpoints' | 'otherOfficersOnSite'>> {
  isOpen: boolean
  /** Another phone is on this patrol. */
  isElsewhere?: boolean
  guard?: MapGuard
}

const NO_LOGS: LogEntry[] = []
const NO_CHECKPOINTS: Checkpoint[] = []
const TABS = [
  { id: 'summary', label: 'Summary' },
  { id: 'report', label: 'Report' },
  { id: 'map', label: 'Map' },
]

/** The last step of a patrol: its figures, its report, notes for the next officer, and the end of the shift. */
export function EndShiftSheet({ isOpen, isElsewhere = false, guard, ...shift }: EndShiftSheetProps) {
  if (!isOpen || !guard) return null
  const { logs = NO_LOGS, checkpoints = NO_CHECKPOINTS, otherOfficersOnSite = [] } = shift
  return (
    <OpenEndShiftSheet
      // Another shift begins with a fresh sheet.
      key={`${guard.id}:${shift.siteId}:${shift.shiftId}`}
      {...shift}
      {...{ isElsewhere, guard, logs, checkpoints, otherOfficersOnSite }}
    />
  )
}

function OpenEndShiftSheet({ isElsewhere, ...shift }: OpenEndShiftSheetProps & { isElsewhere: boolean }) {
  const { guard, siteName } = shift
  const [tab, setTab] = useState('summary')
  const { figures, pings, reportText, statedEnd, pausedSince, isReading, isSaving, failure, confirm, ...handoff } =
    useEndShift(shift)
  const unsent = useUnsentSheets()
  useBackToClose(true, () => (isSaving ? false : shift.onClose()))
  const { endLocation, incidents, complianceScore, verification } = figures
  const hours = statedEnd.problem ? '–' : figures.hours
  const endField = (
    <Field label="End of watch" error={statedEnd.problem} className="mt-3">
      <Input
        type="datetime-local"
        value={statedEnd.text}
        onChange={({ target }) => statedEnd.setText(target.value)}
        readOnly={isSaving}
      />
    </Field>
  )

  return (
    <Sheet
      centredFrom="sm"
      title="End of Watch"
      description={siteName}
      isLocked={isSaving}
      onClose={shift.onClose}
      className="max-sm:h-full sm:max-h-[90%] sm:max-w-xl"
      footer={
        <div className="w-full space-y-3">
          {failure && (
            <Notice tone="warning" isUrgent>
              {failure}
            </Notice>
          )}
          <Button
            variant="destructive"
            size="lg"
            icon={LogOut}
            isBusy={isSaving}
            disabled={Boolean(statedEnd.problem)}
            onClick={confirm}
            className="w-full"
          >
            {isSaving ? (isReading ? 'Reading your timeline...' : 'Saving report...') : 'Confirm End of Watch'}
          </Button>
        </div>
      }
    >
      <div className="space-y-4">
        {isElsewhere && (
          <Notice tone="warning" title="This watch runs on another phone">
            If {guard.name} is still at work, close this and sign out: the watch goes on there.
          </Notice>
        )}
        {unsent.length > 0 && (
          <Notice tone="warning" title={`Not sent yet: ${unsent.join(', ')}`}>
            Close this and go on where you stopped. It is gone once your watch has ended.
          </Notice>
        )}
        {statedEnd.lastSign !== null && (
          <Notice tone="warning" title="When did your watch end?">
            <p>
              Nothing was recorded after {formatReportDateTime(statedEnd.lastSign)}.
              {statedEnd.text && ' Correct the time if you worked longer.'}
            </p>
            {endField}
          </Notice>
        )}
        {pausedSince !== null && endLocation.status !== 'off_site' && (
          <Notice tone="warning" title="When did your watch end?">
            <p>
              For hours after {formatReportDateTime(pausedSince)}, nothing was recorded. Correct the time if your watch
              ended earlier.
            </p>
            {endField}
          </Notice>
        )}
        {endLocation.status === 'off_site' && (
          <Notice tone="warning" title="Location mismatch">
            <p>{`You appear to be ${formatDistance(endLocation.distance)} from ${siteName}. Your admin will be notified of this discrepancy.`}</p>
            <p className="mt-1">Correct the time if your watch ended earlier.</p>
            {endField}
          </Notice>
        )}
        {/* A phone's room goes to what the officer checks; the hours stand below, too. */}
        <p className="flex flex-wrap items-center gap-2 text-sm font-medium max-sm:hidden">
          <span className="rounded-full border px-3 py-1">{guard.name}</span>
          <span className="rounded-full border px-3 py-1 font-mono">{hours}h</span>
        </p>
        <MetricStrip>
          <Metric label="Hours" value={hours} />
          <Metric label="Scans" value={formatScore(complianceScore)} />
          <Metric
            label="VC Score"
            value={<span className={scoreColor(verification.finalScore)}>{verification.finalScore}%</span>}
          />
          <Metric
            label="Alerts"
            value={<span className={classNames(incidents.length > 0 && 'text-destructive')}>{incidents.length}</span>}
          />
        </MetricStrip>
        <TabGroup options={TABS} value={tab} onChange={setTab} />
        {tab === 'summary' && <ShiftSummary {...handoff} shift={shift} figures={figures} pingCount={pings.length} />}
        {tab === 'report' && <ReportPreview text={reportText} />}
        {tab === 'map' && <ShiftPathMap shift={shift} pings={pings} />}
      </div>
    </Sheet>
  )
}

function scoreColor(score: number): string {
  if (score >= 90) return 'text-success'
  return score >= 50 ? 'text-warning' : 'text-destructive'
}
