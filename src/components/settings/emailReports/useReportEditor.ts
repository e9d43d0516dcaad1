import { useState } from 'react'
import { useAction } from '../../../controllers/useAction'
import type { ScheduledReport, ScheduledReportInput } from '../../../types/scheduledReport'
import { EMAIL_PATTERN } from '../../../utils/validation'

export type ReportForm = Required<Omit<ScheduledReportInput, 'isActive'>>

export function useReportEditor(
  existing: ScheduledReport | undefined,
  onSave: (input: ScheduledReportInput) => Promise<void>,
  onClose: () => void,
) {
  const [form, setForm] = useState(() => startForm(existing))
  const [address, setAddress] = useState('')
  const change = (changes: Partial<ReportForm>) => setForm((shown) => ({ ...shown, ...changes }))
  const save = useAction(
    async () => {
      await onSave(form)
      onClose()
    },
    { title: 'Save Failed' },
  )

  return {
    ...{ form, change, address, setAddress },
    canSave: form.name !== '' && form.recipients.length > 0,
    isSaving: save.isBusy,
    save: save.run,
    addRecipient() {
      const added = address.trim().toLowerCase()
      if (!EMAIL_PATTERN.test(added) || form.recipients.includes(added)) return
      change({ recipients: [...form.recipients, added] })
      setAddress('')
    },
    removeRecipient: (removed: string) =>
      change({ recipients: form.recipients.filter((recipient) => recipient !== removed) }),
    /** The last one taken away means all of them again. */
    toggleFilter(field: 'siteIds' | 'guardIds', id: string) {
      const chosen = form[field] ?? []
      const next = chosen.includes(id) ? chosen.filter((other) => other !== id) : [...chosen, id]
      change({ [field]: next.length > 0 ? next : null })
    },
  }
}

function startForm(existing?: ScheduledReport): ReportForm {
  return {
    id: existing?.id ?? crypto.randomUUID(),
    name: existing?.name ?? '',
    reportType: existing?.reportType ?? 'shift_summary',
    frequency: existing?.frequency ?? 'weekly',
    recipients: existing?.recipients ?? [],
    includePdf: existing?.includePdf ?? true,
    includeCharts: existing?.includeCharts ?? true,
    siteIds: existing?.siteIds ?? null,
    guardIds: existing?.guardIds ?? null,
    dayOfWeek: existing?.dayOfWeek ?? 1,
    dayOfMonth: existing?.dayOfMonth ?? 1,
    hourOfDay: existing?.hourOfDay ?? 8,
    timezone: existing?.timezone ?? (Intl.DateTimeFormat().resolvedOptions().timeZone || 'America/Los_Angeles'),
  }
}
