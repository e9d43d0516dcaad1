import { useContext, useState } from 'react'
import { useAction } from '../../../controllers/useAction'
import type { ShiftReport } from '../../../types/shiftReport'
import { classNames } from '../../../utils/classNames'
import { formatDuration, readShownLength } from '../../../utils/formatDuration'
import { formatReportDateTime, nameTimeZone } from '../../../utils/reports/reportDateTime'
import { Button } from '../../ui/Button'
import { Dialog } from '../../ui/Dialog'
import { Field } from '../../ui/Field'
import { Input } from '../../ui/Input'
import { Notice } from '../../ui/Notice'
import { ReportTimeZone } from '../../ui/reportTimeZone'
import { Textarea } from '../../ui/Textarea'
import { useShiftTimes } from './useShiftTimes'

const MAX_REASON_LENGTH = 500

interface CorrectShiftTimesModalProps {
  isOpen: boolean
  onClose: () => void
  report: ShiftReport
  /** Rejects when the times were not stored, having said so. */
  onSave: (start: number, end: number, reason: string) => Promise<void>
}

/** Keeps what was typed while it is closed: its key tells report and stored times. */
export function CorrectShiftTimesModal({ isOpen, onClose, report, onSave }: CorrectShiftTimesModalProps) {
  const { shiftStartTime, shiftEndTime, originalShiftStartTime, originalShiftEndTime } = report
  const timeZone = useContext(ReportTimeZone)
  const { start, end, isChanged, ...times } = useShiftTimes(shiftStartTime, shiftEndTime, timeZone)
  const [reason, setReason] = useState('')

  const lengthMs = start.time && end.time > start.time ? readShownLength(start.time, end.time) : 0
  const storedLengthMs = shiftStartTime && shiftEndTime ? readShownLength(shiftStartTime, shiftEndTime) : 0
  const problem = times.problem ?? (isChanged ? null : 'No changes made')

  const save = useAction(
    async () => {
      if (problem) return
      await onSave(start.time, end.time, reason.trim())
      onClose()
    },
    { title: 'Correction Failed', shown: 'already' },
  )

  const format = (time: number) => formatReportDateTime(time, undefined, timeZone)
  return (
    <Dialog
      isForm
      isOpen={isOpen}
      onClose={onClose}
      isLocked={save.isBusy}
      onEnter={save.run}
      title="Correct Shift Times"
      description={`${report.guardName} • ${report.siteName || 'Unknown Site'}`}
      footer={
        <Button variant="primary" isBusy={save.isBusy} disabled={problem !== null} onClick={save.run}>
          Save &amp; Update Report
        </Button>
      }
    >
      <div className="flex flex-col gap-4">
        <Notice>
          This will update the shift times, events, and automatically regenerate the report summary. An audit log will
          be created.
        </Notice>
        {report.isCorrected && originalShiftStartTime && originalShiftEndTime && (
          <div className="rounded-xl border px-4 py-3 text-sm">
            <h3 className="mb-1 text-label text-muted-foreground uppercase">Original Times</h3>
            <p>Start: {format(originalShiftStartTime)}</p>
            <p>End: {format(originalShiftEndTime)}</p>
          </div>
        )}
        <div className="grid gap-4 sm:grid-cols-2">
          <Field label="Shift Start Time">
            <Input type="datetime-local" value={start.text} onChange={start.change} readOnly={save.isBusy} />
          </Field>
          <Field label="Shift End Time">
            <Input type="datetime-local" value={end.text} onChange={end.change} readOnly={save.isBusy} />
          </Field>
        </div>
        {timeZone && <p className="-mt-2 text-sm text-muted-foreground">Times in {nameTimeZone(timeZone)}</p>}
        {lengthMs > 0 && (
          <p className="text-sm">
            New duration:{' '}
            <strong className={classNames('font-mono', isChanged && 'text-warning')}>{formatDuration(lengthMs)}</strong>
            {isChanged && storedLengthMs > 0 && (
              <span className="text-muted-foreground"> (was {formatDuration(storedLengthMs)})</span>
            )}
          </p>
        )}
        <Field label="Reason for Correction">
          <Textarea
            rows={2}
            maxLength={MAX_REASON_LENGTH}
            placeholder="e.g., Officer forgot to clock out at end of shift"
            value={reason}
            onChange={(event) => setReason(event.target.value)}
            readOnly={save.isBusy}
          />
        </Field>
        {problem && start.text && end.text && (
          <p
            role="status"
            className={classNames('text-sm', isChanged ? 'text-destructive' : 'text-muted-foreground italic')}
          >
            {problem}
          </p>
        )}
      </div>
    </Dialog>
  )
}
