import { useState } from 'react'
import { useAction } from '../../../controllers/useAction'
import type { Client } from '../../../types/client'
import type { ScheduledReport, ScheduledReportInput } from '../../../types/scheduledReport'
import type { Site } from '../../../types/site'
import { findForeignSites, listClientsAt } from '../../../utils/clientContacts'
import { EMAIL_PATTERN } from '../../../utils/validation'
import { findSendHour, readShownHour } from './scheduleTexts'

const PROPOSED_HOUR = 8

export type ReportForm = Required<Omit<ScheduledReportInput, 'isActive'>>

export interface ReportEditorInputs {
  /** None for a new report. */
  existingReport?: ScheduledReport
  sites: Pick<Site, 'id' | 'name' | 'clientName' | 'timezone'>[]
  clients: Client[]
  /** The addresses of the agency's own people. */
  members: string[]
  onSave: (input: ScheduledReportInput) => Promise<void>
  onClose: () => void
}

export type ReportEditor = ReturnType<typeof useReportEditor>

export function useReportEditor({
  existingReport: existing,
  sites,
  clients,
  members,
  onSave,
  onClose,
}: ReportEditorInputs) {
  const [original] = useState(() => startForm(sites, existing))
  const [form, setForm] = useState(original)
  const [address, setAddress] = useState('')
  const [isRefused, setIsRefused] = useState(false)
  const change = (changes: Partial<ReportForm>) => setForm((shown) => ({ ...shown, ...changes }))
  const told = sites.filter(({ id }) => form.siteIds?.includes(id) ?? !existing?.siteIds?.includes(id))
  // Whoever takes the last site away has to know that none means all.
  const isOpened = !!existing?.siteIds && !form.siteIds && told.length > 0
  // Somebody at a client's may have an address that its record lacks, and read of another one.
  const isWide = form.siteIds ? new Set(told.map(({ clientName }) => clientName)).size > 1 : told.length > 0
  // A payroll asks nobody what its readers may learn of clients.
  const readers = existing?.reportType === 'payroll_report' ? [] : existing?.recipients
  const isStranger = (recipient: string) =>
    isWide &&
    form.reportType !== 'payroll_report' &&
    !readers?.includes(recipient) &&
    listClientsAt(recipient, clients).length === 0
  const foreignSites = [
    ...form.recipients
      .filter((recipient) => !members.includes(recipient) && (isOpened || isStranger(recipient)))
      .map((recipient) => ({ recipient, sites: told })),
    ...(isOpened ? [] : findForeignSites(form, clients, sites)),
  ].map((reader) => ({
    ...reader,
    untold: sites.filter(
      ({ id }) => form.siteIds?.includes(id) === false && listOwnSites([reader.recipient]).includes(id),
    ),
  }))
  const [isAsking, setIsAsking] = useState(false)
  const leaving =
    existing?.isActive && form.siteIds && form.reportType !== 'payroll_report'
      ? sites.filter(({ id }) => (existing.siteIds?.includes(id) ?? true) && !form.siteIds?.includes(id))
      : []

  function listOwnSites(recipients: string[]): string[] {
    const names = recipients.flatMap((recipient) => listClientsAt(recipient, clients))
    return sites.filter(({ clientName }) => names.includes(clientName)).map(({ id }) => id)
  }
  /** In a new report, clients read of their own sites, unless somebody has chosen others. An old one has its readers. */
  function areSitesChosen(): boolean {
    const present = form.siteIds?.filter((id) => sites.some((site) => site.id === id)) ?? []
    if (existing) return !form.siteIds || present.length > 0
    return present.length > 0 && present.sort().join() !== listOwnSites(form.recipients).sort().join()
  }
  async function store() {
    await onSave(form)
    onClose()
  }
  const save = useAction(async () => (foreignSites.length > 0 ? setIsAsking(true) : store()), { title: 'Save Failed' })

  return {
    ...{ form, change, address, isRefused },
    isChanged: JSON.stringify(form) !== JSON.stringify(original),
    /** What no email has told of them yet is told by none, unless they stay until the next. */
    leaving,
    typeAddress(text: string) {
      setAddress(text)
      setIsRefused(false)
    },
    /** Open while a client would read of others: somebody has to say yes to that. */
    question: { isOpen: isAsking, foreignSites, confirm: store, close: () => setIsAsking(false) },
    // An address that was only typed is added as soon as its field is left.
    canSave: form.name !== '' && (form.recipients.length > 0 || address.trim() !== '') && !isRefused,
    isSaving: save.isBusy,
    save: save.run,
    /** Takes one address or several, also as mail programs copy them: "Kim Lee <kim@mill.test>, …". */
    addRecipient() {
      // A name has no dot inside.
      const typed = address
        .toLowerCase()
        .split(/[\s,;<>]+/)
        .filter((part) => /@|\w\.\w{2}/.test(part))
      const isWhole = typed.length > 0 && typed.every((part) => EMAIL_PATTERN.test(part))
      setIsRefused(!isWhole && address.trim() !== '')
      if (!isWhole) return
      const recipients = [...new Set([...form.recipients, ...typed])]
      const isPayroll = form.reportType === 'payroll_report'
      const isKept = isPayroll || areSitesChosen() || listOwnSites(typed).length === 0
      change({ recipients, siteIds: isKept ? form.siteIds : listOwnSites(recipients) })
      setAddress('')
    },
    /** The report goes on leaving at the time that was shown. */
    changeZone: (timezone: string) =>
      change({ timezone, hourOfDay: findSendHour(readShownHour(form.hourOfDay, form.timezone), timezone) }),
    removeRecipient(removed: string) {
      const recipients = form.recipients.filter((recipient) => recipient !== removed)
      const own = listOwnSites(recipients)
      const isKept = existing !== undefined || areSitesChosen()
      change({ recipients, siteIds: isKept ? form.siteIds : own.length > 0 ? own : null })
    },
    /** The last one taken away means all of them again. */
    toggleFilter(field: 'siteIds' | 'guardIds', id: string) {
      const chosen = form[field] ?? []
      const next = chosen.includes(id) ? chosen.filter((other) => other !== id) : [...chosen, id]
      change({ [field]: next.length > 0 ? next : null })
    },
  }
}

function startForm(sites: ReportEditorInputs['sites'], existing?: ScheduledReport): ReportForm {
  // A laptop on a journey has another one.
  const [zone, ...otherZones] = new Set(sites.map((site) => site.timezone))
  const ownZone = Intl.DateTimeFormat().resolvedOptions().timeZone || 'America/Los_Angeles'
  const timezone = existing?.timezone ?? ((otherZones.length === 0 && zone) || ownZone)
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
    hourOfDay: existing?.hourOfDay ?? findSendHour(PROPOSED_HOUR, timezone),
    timezone,
  }
}
