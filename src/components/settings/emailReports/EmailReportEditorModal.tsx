import { Check } from 'lucide-react'
import { FREQUENCY_LABELS, REPORT_TYPE_LABELS } from '../../../types/scheduledReport'
import { countOf } from '../../../utils/countOf'
import { nameSitesApart } from '../../../utils/siteNames'
import { Button } from '../../ui/Button'
import { Checkbox } from '../../ui/Checkbox'
import { Dialog } from '../../ui/Dialog'
import { Field } from '../../ui/Field'
import { Input } from '../../ui/Input'
import { Select } from '../../ui/Select'
import { toOptions } from '../../ui/selectOptions'
import { FilterChips } from './FilterChips'
import { ForeignSitesQuestion } from './ForeignSitesQuestion'
import { ReportRecipients } from './ReportRecipients'
import { ReportSchedule } from './ReportSchedule'
import { formatNextSend } from './scheduleTexts'
import { type ReportEditorInputs, useReportEditor } from './useReportEditor'

interface EmailReportEditorModalProps extends ReportEditorInputs {
  guards: { id: string; name: string }[]
}

export function EmailReportEditorModal({ guards, ...inputs }: EmailReportEditorModalProps) {
  const { existingReport, sites, onClose } = inputs
  const editor = useReportEditor(inputs)
  const { form, change } = editor

  return (
    <Dialog
      title={existingReport ? 'Edit Report' : 'New Report'}
      description="Configure report details and recipients"
      onClose={onClose}
      isForm
      hasEntries={editor.isChanged}
      onEnter={editor.canSave ? editor.save : undefined}
      footer={
        <>
          <Button variant="ghost" onClick={onClose}>
            Cancel
          </Button>
          <Button
            variant="primary"
            icon={Check}
            isBusy={editor.isSaving}
            disabled={!editor.canSave}
            onClick={editor.save}
          >
            {editor.isSaving ? 'Saving...' : existingReport ? 'Save Changes' : 'Create Report'}
          </Button>
        </>
      }
    >
      <div className="flex flex-col gap-5">
        <Field label="Report Name">
          <Input
            value={form.name}
            placeholder="e.g., Weekly Executive Summary"
            onChange={({ target }) => change({ name: target.value })}
          />
        </Field>
        <div className="grid gap-4 sm:grid-cols-2">
          <Field label="Type">
            <Select
              fullWidth
              value={form.reportType}
              onChange={({ target }) => change({ reportType: target.value })}
              options={toOptions(REPORT_TYPE_LABELS)}
            />
          </Field>
          <Field label="Report Period">
            <Select
              fullWidth
              value={form.frequency}
              onChange={({ target }) => change({ frequency: target.value })}
              options={toOptions(FREQUENCY_LABELS)}
            />
          </Field>
        </div>
        <ReportSchedule editor={editor} sites={sites} />
        <ReportRecipients editor={editor} existingReport={existingReport} />
        <div className="flex flex-wrap gap-x-6">
          <Checkbox
            label="Include PDF Report"
            checked={form.includePdf}
            onChange={(includePdf) => change({ includePdf })}
          />
          <Checkbox
            label="Include Charts"
            checked={form.includeCharts}
            onChange={(includeCharts) => change({ includeCharts })}
          />
        </div>
        <FilterChips
          label="Filter by Sites (optional)"
          options={nameSitesApart(sites)}
          chosen={form.siteIds}
          onToggle={(id) => editor.toggleFilter('siteIds', id)}
        />
        {existingReport && editor.leaving.length > 0 && (
          <p className="text-sm text-warning">
            {editor.leaving.length > 3
              ? countOf(editor.leaving.length, 'site')
              : editor.leaving.map(({ name }) => name).join(', ')}
            : shifts that no email has told yet will be in none. If there are any, make this change after the next email
            ({formatNextSend(existingReport.nextScheduledAt, existingReport.timezone)}).
          </p>
        )}
        <FilterChips
          label="Filter by Officers (optional)"
          options={guards}
          chosen={form.guardIds}
          onToggle={(id) => editor.toggleFilter('guardIds', id)}
          tone="success"
        />
      </div>
      {editor.question.isOpen && <ForeignSitesQuestion editor={editor} />}
    </Dialog>
  )
}
