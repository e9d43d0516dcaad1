import { Check, X } from 'lucide-react'
import { DAY_OF_WEEK_LABELS, FREQUENCY_LABELS, REPORT_TYPE_LABELS } from '../../../types/scheduledReport'
import { countOf } from '../../../utils/countOf'
import { nameSitesApart } from '../../../utils/siteNames'
import { Button, IconButton } from '../../ui/Button'
import { Checkbox } from '../../ui/Checkbox'
import { ConfirmDialog } from '../../ui/ConfirmDialog'
import { Dialog } from '../../ui/Dialog'
import { Field } from '../../ui/Field'
import { Input } from '../../ui/Input'
import { Select } from '../../ui/Select'
import { toOptions } from '../../ui/selectOptions'
import { FilterChips } from './FilterChips'
import { formatNextSend, listSendHours } from './scheduleTexts'
import { type ReportEditorInputs, useReportEditor } from './useReportEditor'

const DAYS_OF_MONTH = Array.from({ length: 28 }, (_, index) => index + 1)
const REPORT_TIMEZONES = listTimezones()

interface EmailReportEditorModalProps extends ReportEditorInputs {
  guards: { id: string; name: string }[]
}

export function EmailReportEditorModal({ guards, ...inputs }: EmailReportEditorModalProps) {
  const { existingReport, sites, onClose } = inputs
  const editor = useReportEditor(inputs)
  const { form, change } = editor
  // Perhaps an address was mistyped, and nobody has read anything so far.
  const newcomers = existingReport?.lastSentAt
    ? form.recipients.filter((recipient) => !existingReport.recipients.includes(recipient))
    : []
  // Hawaii and Guam are not in the list.
  const ownZones = [form.timezone, ...sites.flatMap(({ timezone }) => timezone ?? [])]
  const zones = [...new Set([...ownZones.filter((zone) => !REPORT_TIMEZONES.includes(zone)), ...REPORT_TIMEZONES])]

  return (
    <Dialog
      title={existingReport ? 'Edit Report' : 'New Report'}
      description="Configure report details and recipients"
      onClose={onClose}
      isForm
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
        <fieldset className="grid gap-4 rounded-xl border p-4 sm:grid-cols-2">
          <legend className="px-1 text-sm font-medium">Schedule</legend>
          <p className="text-sm text-muted-foreground sm:col-span-2">
            Reports deliver automatically based on this schedule and the selected timezone.
            {form.frequency === 'monthly' && ' Each one tells the calendar month before.'}
          </p>
          {form.frequency === 'weekly' && (
            <Field label="Day of Week" className="sm:col-span-2">
              <Select
                fullWidth
                value={String(form.dayOfWeek)}
                onChange={({ target }) => change({ dayOfWeek: Number(target.value) })}
                options={DAY_OF_WEEK_LABELS.map((label, day) => ({ value: String(day), label }))}
              />
            </Field>
          )}
          {form.frequency === 'monthly' && (
            <Field label="Day of Month" className="sm:col-span-2">
              <Select
                fullWidth
                value={String(form.dayOfMonth)}
                onChange={({ target }) => change({ dayOfMonth: Number(target.value) })}
                options={DAYS_OF_MONTH.map((day) => ({ value: String(day), label: String(day) }))}
              />
            </Field>
          )}
          <Field label="Send Time">
            <Select
              fullWidth
              value={String(form.hourOfDay)}
              onChange={({ target }) => change({ hourOfDay: Number(target.value) })}
              options={listSendHours(form.timezone)}
            />
          </Field>
          <Field label="Timezone">
            <Select
              fullWidth
              value={form.timezone}
              onChange={({ target }) => editor.changeZone(target.value)}
              options={zones.map((zone) => ({ value: zone, label: zone }))}
            />
          </Field>
        </fieldset>
        <div className="flex flex-col gap-3">
          <Field label="Recipients" error={editor.isRefused ? 'Enter a valid email address' : null}>
            <div className="flex gap-2">
              <Input
                type="email"
                aria-label="Recipient"
                placeholder="Add email address..."
                value={editor.address}
                onChange={({ target }) => editor.typeAddress(target.value)}
                // What was typed counts without a press of "Add", too.
                onBlur={editor.addRecipient}
                onKeyDown={(event) => {
                  if (event.key !== 'Enter') return
                  event.preventDefault()
                  editor.addRecipient()
                }}
                className="flex-1"
              />
              <Button disabled={!editor.address} onClick={editor.addRecipient}>
                Add
              </Button>
            </div>
          </Field>
          {form.recipients.length === 0 && <p className="text-sm text-muted-foreground">No recipients added yet</p>}
          <ul className="flex flex-wrap gap-2">
            {form.recipients.map((recipient) => (
              <li key={recipient} className="flex max-w-full items-center rounded-full border pl-3 text-sm">
                <span className="truncate">{recipient}</span>
                <IconButton
                  icon={X}
                  label={`Remove ${recipient}`}
                  size="sm"
                  onClick={() => editor.removeRecipient(recipient)}
                />
              </li>
            ))}
          </ul>
          {newcomers.length > 0 && (
            <p className="text-sm wrap-anywhere text-muted-foreground">
              {newcomers.join(', ')} will read what has happened since the last email. To mail what that one told once
              more, save and press “Send Now”. For the time before, send a site report.
            </p>
          )}
        </div>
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
      {editor.question.isOpen && (
        <ConfirmDialog
          title="Tell them about these sites?"
          confirmLabel="Yes, Include Them"
          onConfirm={editor.question.confirm}
          onClose={editor.question.close}
        >
          {editor.question.foreignSites.map(({ recipient, sites: foreign, untold }) => (
            <div key={recipient} className="mt-3 first:mt-0">
              <p className="wrap-anywhere">
                <strong className="text-foreground">{recipient}</strong> would read about
              </p>
              <ul className="mt-1 list-disc pl-5">
                {foreign.map(({ id, name, clientName }) => (
                  <li key={id}>
                    {name}, {clientName || 'without a client'}
                  </li>
                ))}
              </ul>
              {untold.length > 0 && (
                <p className="mt-1">but nothing about their own {untold.map(({ name }) => name).join(', ')}.</p>
              )}
            </div>
          ))}
          {!editor.form.siteIds && (
            <p className="mt-3">Sites that you add later are included. To leave some out, choose sites in the form.</p>
          )}
        </ConfirmDialog>
      )}
    </Dialog>
  )
}

function listTimezones(): string[] {
  const zones = Intl.supportedValuesOf?.('timeZone').filter((zone) => /^(America\/|UTC)/.test(zone))
  return (
    zones ?? ['America/Phoenix', 'America/Los_Angeles', 'America/Denver', 'America/Chicago', 'America/New_York', 'UTC']
  )
}
