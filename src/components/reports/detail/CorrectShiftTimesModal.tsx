import { useContext, useState } from 'react'
import { HOUR_MS, MINUTE_MS } from '../../../config/constants'
import type { ShiftReport } from '../../../types/shiftReport'
import { classNames } from '../../../utils/classNames'
import { readTime } from '../../../utils/clock'
import { formatDuration } from '../../../utils/formatDuration'
import { parseDateTimeLocalValue, toDateTimeLocalValue } from '../../../utils/reports/dateTimeInput'
import { formatReportDateTime } from '../../../utils/reports/reportDateTime'
import { Button } from '../../ui/Button'
import { Dialog } from '../../ui/Dialog'
import { Field } from '../../ui/Field'
import { Input } from '../../ui/Input'
import { Notice } from '../../ui/Notice'
import { Textarea } from '../../ui/Textarea'
import { ReportTimeZone } from '../reportTimeZone'

const MAX_REASON_LENGTH = 500
const MAX_SHIFT_HOURS = 24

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
  const start = useTimeEntry(shiftStartTime, timeZone)
  const end = useTimeEntry(shiftEndTime, timeZone)
  const [reason, setReason] = useState('')
  const [isSaving, setIsSaving] = useState(false)

  const isChanged = start.time > 0 && end.time > 0 && (start.isChanged || end.isChanged)
  const hours = start.time && end.time > start.time ? (end.time - start.time) / HOUR_MS : 0
  const problem = findProblem(start.time, end.time, isChanged)

  async function save() {
    if (problem || isSaving) return
    setIsSaving(true)
    try {
      await onSave(start.time, end.time, reason.trim())
      onClose()
    } catch {
      // The toast of the failure stands beside the dialog, which keeps what was typed.
    } finally {
      setIsSaving(false)
    }
  }

  const format = (time: number) => formatReportDateTime(time, undefined, timeZone)
  return (
    <Dialog
      isOpen={isOpen}
      onClose={onClose}
      isLocked={isSaving}
      onEnter={() => void save()}
      title="Correct Shift Times"
      description={`${report.guardName} • ${report.siteName || 'Unknown Site'}`}
      footer={
        <Button variant="primary" isBusy={isSaving} disabled={problem !== null} onClick={() => void save()}>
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
            <Input type="datetime-local" value={start.text} onChange={start.change} readOnly={isSaving} />
          </Field>
          <Field label="Shift End Time">
            <Input type="datetime-local" value={end.text} onChange={end.change} readOnly={isSaving} />
          </Field>
        </div>
        {timeZone && <p className="-mt-2 text-sm text-muted-foreground">Times in {timeZone.replaceAll('_', ' ')}</p>}
        {hours > 0 && (
          <p className="text-sm">
            New duration:{' '}
            <strong className={classNames('font-mono', isChanged && 'text-warning')}>{formatHours(hours)}</strong>
            {isChanged && report.durationHours ? (
              <span className="text-muted-foreground"> (was {formatHours(report.durationHours)})</span>
            ) : null}
          </p>
        )}
        <Field label="Reason for Correction">
          <Textarea
            rows={2}
            maxLength={MAX_REASON_LENGTH}
            placeholder="e.g., Officer forgot to clock out at end of shift"
            value={reason}
            onChange={(event) => setReason(event.target.value)}
            readOnly={isSaving}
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

/** One of the two inputs. Untouched, it stands for the stored moment with its seconds. */
function useTimeEntry(stored: number | undefined, timeZone: string | undefined) {
  const storedText = toDateTimeLocalValue(stored, timeZone)
  const [text, setText] = useState(storedText)
  const isChanged = text !== storedText
  return {
    text,
    change: (event: { target: { value: string } }) => setText(event.target.value),
    time: isChanged ? parseDateTimeLocalValue(text, timeZone) : (stored ?? 0),
    isChanged,
  }
}

function findProblem(start: number, end: number, isChanged: boolean): string | null {
  if (!start || !end) return 'Both start and end times are required'
  if (end <= start) return 'End time must be after start time'
  if (end > readTime()) return 'End time cannot be in the future'
  if (end - start > MAX_SHIFT_HOURS * HOUR_MS) return 'Shift duration cannot exceed 24 hours'
  return isChanged ? null : 'No changes made'
}

function formatHours(hours: number): string {
  return formatDuration(Math.round(hours * 60) * MINUTE_MS)
}
