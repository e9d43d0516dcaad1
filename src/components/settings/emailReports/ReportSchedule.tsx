import { DAY_OF_WEEK_LABELS } from '../../../types/scheduledReport'
import { Field } from '../../ui/Field'
import { Select } from '../../ui/Select'
import { listSendHours } from './scheduleTexts'
import type { ReportEditor, ReportEditorInputs } from './useReportEditor'

const DAYS_OF_MONTH = Array.from({ length: 28 }, (_, index) => index + 1)
const REPORT_TIMEZONES = listTimezones()

/** On which day and at which hour the report goes out. */
export function ReportSchedule({ editor, sites }: { editor: ReportEditor } & Pick<ReportEditorInputs, 'sites'>) {
  const { form, change } = editor
  // Hawaii and Guam are not in the list.
  const ownZones = [form.timezone, ...sites.flatMap(({ timezone }) => timezone ?? [])]
  const zones = [...new Set([...ownZones.filter((zone) => !REPORT_TIMEZONES.includes(zone)), ...REPORT_TIMEZONES])]

  return (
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
  )
}

function listTimezones(): string[] {
  const zones = Intl.supportedValuesOf?.('timeZone').filter((zone) => /^(America\/|UTC)/.test(zone))
  return (
    zones ?? ['America/Phoenix', 'America/Los_Angeles', 'America/Denver', 'America/Chicago', 'America/New_York', 'UTC']
  )
}
