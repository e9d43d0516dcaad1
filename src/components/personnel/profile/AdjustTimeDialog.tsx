import { useState } from 'react'
import { createLogger } from '../../../config/logger'
import { useAction } from '../../../controllers/useAction'
import { useAuth } from '../../../providers/AuthProvider'
import { useToast } from '../../../providers/ToastProvider'
import { correctTimeLog } from '../../../services/people/timeLogCorrection'
import type { TimeLog, User } from '../../../types/user'
import { nameTimeZone } from '../../../utils/reports/reportDateTime'
import { readSiteName } from '../../officer/shifts/shiftLogStats'
import { useShiftTimes } from '../../reports/detail/useShiftTimes'
import { Dialog } from '../../ui/Dialog'
import { Field } from '../../ui/Field'
import { FormButtons } from '../../ui/FormButtons'
import { Input } from '../../ui/Input'

const logger = createLogger('PersonnelView')

interface AdjustTimeDialogProps {
  officer: User
  timeLog: TimeLog
  onSaved: () => void
  onClose: () => void
}

export function AdjustTimeDialog({ officer, timeLog, onSaved, onClose }: AdjustTimeDialogProps) {
  const { currentUser } = useAuth()
  const toast = useToast()
  // The entry as it was when the dialog opened, also when the list behind it is loaded again.
  const [original] = useState(timeLog)
  const { startTime, endTime, timeZone } = original
  const siteName = readSiteName(original)
  const { start, end, isChanged, problem } = useShiftTimes(startTime, endTime, timeZone)

  const save = useAction(
    async () => {
      // Approved hours stay approved, and their report uncorrected.
      if (!isChanged) return onClose()
      if (problem) return toast.error('Invalid Time Range', `${problem}.`)
      const organizationId = currentUser?.organizationId ?? officer.organizationId ?? ''
      const correctedBy = currentUser?.id ?? ''
      const correction = { startTime: start.time, endTime: end.time, correctedBy, organizationId }
      const reportId = await correctTimeLog(original, correction)
      toast.success('Timesheet Updated', 'Adjustment saved successfully.')
      onSaved()
      onClose()
      if (reportId) void rewriteReport(reportId, organizationId)
    },
    { title: 'Update Failed' },
  )

  /** Takes its time, and the hours are right without it. */
  async function rewriteReport(reportId: string, organizationId: string) {
    try {
      const { regenerateShiftReportSummary } = await import('../../../services/reports/shiftReportCorrection')
      await regenerateShiftReportSummary(reportId, organizationId)
      logger.info('Shift report regenerated after timesheet edit', reportId)
      toast.success('Report Updated', 'Shift report regenerated with adjusted times.')
    } catch (error) {
      logger.warn('Failed to regenerate shift report after timesheet edit', error)
    }
  }

  return (
    <Dialog
      isForm
      onEnter={save.run}
      size="sm"
      title="Adjust Time"
      description="Timesheet Correction"
      onClose={onClose}
      isLocked={save.isBusy}
      footer={
        <FormButtons onCancel={onClose} isBusy={save.isBusy} onClick={save.run}>
          Save Changes
        </FormButtons>
      }
    >
      <div className="grid gap-4">
        {siteName && <p className="font-semibold wrap-anywhere">{siteName}</p>}
        <Field label="Start Time">
          <Input type="datetime-local" value={start.text} onChange={start.change} />
        </Field>
        <Field label="End Time">
          <Input type="datetime-local" value={end.text} onChange={end.change} />
        </Field>
        <p className="text-sm text-muted-foreground">Times in {nameTimeZone(timeZone)}</p>
      </div>
    </Dialog>
  )
}
