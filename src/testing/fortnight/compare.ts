import type { ScheduledReportType } from '../../types/scheduledReport'
import type { ShiftReport } from '../../types/shiftReport'
import { toLocalDateKey } from '../../utils/reports/reportDateTime'
import { backend } from '../backend'
import { addressOf, DAY, START } from './agency'
import { readFigures, readShiftDocuments } from './documents'
import { findWords, type Kind, type Ledger, type Shift } from './ledger'
import { ARCHIVE, type Office } from './office'
import type { Officer } from './officer'
import { type Count, countRows } from './plainCount'

const MINUTE = 60_000

/** Holds every document against the rows, and the rows against what the officers know. */
export async function compareAll(ledger: Ledger, office: Office, officers: Officer[], agencyId: string) {
  const { problems } = ledger
  const counts = await countRows(agencyId)
  const reports = await office.page.app.fetchShiftReports(agencyId, 5000)
  // Whoever has recorded nothing, with a phone that was never heard again, has none.
  const shifts = ledger.shifts.filter(
    (shift) =>
      reports.some(({ shiftId }) => shiftId === shift.id) ||
      counts.get(shift.id)?.hours ||
      listWords([shift], 'chat').length + shift.scans > 0,
  )
  for (const shift of shifts) {
    const complain = (text: string) => problems.push(`${shift.id} ${text}`)
    const count = counts.get(shift.id)
    const report = reports.find(({ shiftId }) => shiftId === shift.id)
    const officer = officers.find(({ person }) => person.id === shift.officer.id)
    if (!count || !report || !officer) {
      complain(`has ${count ? 'no report' : 'no row'}`)
      continue
    }
    compareRows(shift, count, complain)
    compareReport(shift, report, count, office.corrections.get(shift.id), complain)
    const documents = await readShiftDocuments(report, office.page, office.boss, officer.phone.page, officer.person)
    for (const [name, text] of Object.entries(documents.texts)) {
      compareWords(shift, count, name, text, complain)
      for (const [figure, value] of readFigures(name, text)) {
        if (value !== (count[figure] ?? 0)) complain(`${name}: ${value} ${figure} in place of ${count[figure]}`)
      }
    }
    for (const [name, facts] of Object.entries(documents.facts)) {
      const told = {
        incidents: facts?.incidents.length,
        visits: facts?.visits.flatMap(({ rounds }) => rounds.flat()).length,
        photos: facts?.imageCount,
        positions: facts?.locationPingCount,
        compliance: facts?.complianceScore ?? null,
      }
      const doubts = facts?.visits.flatMap(({ rounds }) => rounds.flat()).filter(({ doubt }) => doubt).length
      // Of two scans in one visit, the better one counts.
      if (count.visits === count.scans && doubts !== count.doubts) complain(`${name}: ${doubts} scans in doubt`)
      const { incidents, visits, photos, positions, compliance } = count
      const plain = { incidents, visits, photos, positions, compliance }
      if (JSON.stringify(told) !== JSON.stringify(plain)) {
        complain(`${name}: ${JSON.stringify(told)} in place of ${JSON.stringify(plain)}`)
      }
    }
  }
  await compareSiteReports({ shifts, problems }, office, counts, reports, agencyId)
  await compareMails({ shifts, problems }, office, counts)
  await compareApprovals(problems, office)
  for (const { person, phone } of officers) {
    const starts = (await phone.page.app.fetchMyShiftReports(person.id)).map(({ shiftStartTime = 0 }) => shiftStartTime)
    if (`${starts}` !== `${starts.toSorted((one, other) => other - one)}`)
      problems.push(`${person.name}: reports in disorder`)
  }
}

type Complain = (text: string) => void

const listWords = (shifts: Shift[], ...left: Kind[]) =>
  shifts.flatMap(({ words }) => words.filter(({ kind }) => !left.includes(kind)).map(({ word }) => word)).sort()

function compareRows(shift: Shift, count: Count, complain: Complain): void {
  const expected = listWords([shift], 'chat')
  if (`${count.words}` !== `${expected}`) complain(`rows: ${count.words} in place of ${expected}`)
  const { scans, photos } = count
  if (scans !== shift.scans || photos !== shift.photos) {
    complain(`rows: ${scans} scans and ${photos} photos in place of ${shift.scans} and ${shift.photos}`)
  }
}

function compareReport(
  { site }: Shift,
  report: ShiftReport,
  count: Count,
  correction: [start: number, end: number] | undefined,
  complain: Complain,
): void {
  const { complianceScore, status, siteName, clientName, shiftStartTime = 0, shiftEndTime = 0, durationHours } = report
  if (complianceScore !== count.compliance) complain(`report: ${complianceScore} % in place of ${count.compliance} %`)
  if ((status === 'INCIDENT_REVIEW') !== count.incidents > 0) complain(`report: ${status}`)
  if (report.vcBreakdown?.startVerificationFailed) complain('report: began elsewhere')
  if (siteName !== site.name || clientName !== site.client) complain(`report: of ${siteName} for ${clientName}`)
  const { timezone: timeZone } = report
  const day = new Intl.DateTimeFormat('en-CA', { timeZone, dateStyle: 'short' }).format(shiftStartTime)
  if (toLocalDateKey(report.date) !== day) complain(`report: of ${toLocalDateKey(report.date)} in place of ${day}`)

  const times = { shiftStartTime, shiftEndTime }
  const isSame = (one: number, other: number) => Math.abs(one - other) < MINUTE
  const others = { hours: count.hours, entries: [count.told.PATROL_START, count.told.PATROL_END], correction }
  for (const [name, other] of Object.entries(others)) {
    const [start = shiftStartTime, end = shiftEndTime] = other ?? []
    if (isSame(start, shiftStartTime) && isSame(end, shiftEndTime)) continue
    complain(`report: ${JSON.stringify(times)} in place of ${JSON.stringify([start, end])}, the ${name}`)
  }
  if (!isSame(durationHours * 60 * MINUTE, shiftEndTime - shiftStartTime)) complain(`report: ${durationHours} hours`)
}

function compareWords(shift: Shift, { optionalWords }: Count, name: string, text: string, complain: Complain): void {
  const found = findWords(text)
  // The text tells what has happened; notes of photos and check-ins may be missing there.
  const isText = name === 'report' || name === 'mail'
  const allowed = name === 'events' || name === 'dialog' ? listWords([shift]) : listWords([shift], 'chat')
  const missing = (isText ? listWords([shift], 'chat', 'photo', 'check-in') : allowed).filter(
    (word) => !found.includes(word) && !optionalWords.includes(word),
  )
  const foreign = found.filter((word) => !allowed.includes(word) && !optionalWords.includes(word))
  if (missing.length > 0) complain(`${name}: lacks ${missing}`)
  if (foreign.length > 0) complain(`${name}: tells ${foreign}`)
}

/** Of the weeks before and after a site got its new client. */
async function compareSiteReports(
  { shifts, problems }: Ledger,
  { page: { app } }: Office,
  counts: Map<string, Count>,
  reports: ShiftReport[],
  agencyId: string,
) {
  const sites = await app.fetchSitesById([...new Set(shifts.map(({ site }) => site.id))])
  const weeks = [
    [-1, 6],
    [10, 16],
  ].map((week) => week.map((day) => new Date(START + day * DAY)) as [Date, Date])
  for (const [{ id: siteId }, [from, to]] of sites.flatMap((site) => weeks.map((week) => [site, week] as const))) {
    const key = `${siteId} from ${from.toISOString()}`
    const own = shifts.filter(({ id, site }) => {
      const date = reports.find(({ shiftId }) => shiftId === id)?.date ?? 0
      return (
        site.id === siteId && toLocalDateKey(from) <= toLocalDateKey(date) && toLocalDateKey(date) <= toLocalDateKey(to)
      )
    })
    const summary = await app.generateSiteReportSummary(siteId, from, to, agencyId)
    if (!summary) {
      if (own.length > 0) problems.push(`site report ${key}: none`)
      continue
    }
    const html = await app.buildSiteReportHtml({
      ...{ summary, organizationName: 'Fortnight', hasGapWarnings: true, evidence: [] },
    })
    const sum = (read: (count: Count) => number) =>
      own.reduce((total, { id }) => total + read(counts.get(id) ?? ({} as Count)), 0)
    const told = [summary.totalShifts, summary.totalIncidents, summary.totalScans, summary.totalImages]
    const expected = [
      own.length,
      sum(({ incidents }) => incidents),
      sum(({ scans }) => scans),
      sum(({ photos }) => photos),
    ]
    if (`${told}` !== `${expected}`) problems.push(`site report ${key}: ${told} in place of ${expected}`)
    const rows = summary.officerFieldEventSummaries.reduce((total, { totalEvents }) => total + totalEvents, 0)
    if (rows !== summary.fieldEvents.length) problems.push(`site report ${key}: its rows do not add up`)
    const optional = own.flatMap(({ id }) => counts.get(id)?.optionalWords ?? [])
    const [words, recorded] = [findWords(html), listWords(own, 'chat')].map((list) =>
      list.filter((word) => !optional.includes(word)),
    )
    if (`${words}` !== `${recorded}`) problems.push(`site report ${key}: ${words} in place of ${recorded}`)
  }
}

/** Each incident stands in one mail to the office and in one to its client, each shift in one of each other kind. */
async function compareMails({ shifts, problems }: Ledger, { page }: Office, counts: Map<string, Count>): Promise<void> {
  const schedules = await page.app.fetchScheduledReports()
  const sites = await page.app.fetchSitesById([...new Set(shifts.map(({ site }) => site.id))])
  const mails = await backend.sql<{ address: string; html: string }>(
    `select payload -> 'to' ->> 0 as address, payload ->> 'html' as html from outbox
     where kind = 'email' and payload ->> 'subject' like 'Incidents:%'`,
  )
  // What is told of unfinished shifts, the next mail tells again.
  const toldIn = mails.map(({ address, html }) => ({
    address,
    words: findWords(html.replace(/In unfinished shifts.*A later report tells these/s, '')),
  }))
  for (const { id, site, words } of shifts) {
    const client = addressOf(site.client)
    // The schedule of a site that has changed hands has stopped, and the last shifts of a deleted one may lack it.
    const isTold = schedules.some(
      ({ isActive, recipients, siteIds }) =>
        isActive &&
        recipients.includes(client) &&
        siteIds?.some((id) => id === site.id && sites.some((known) => known.id === id)),
    )
    for (const { word, kind } of words) {
      const mailedTo = toldIn.filter((mail) => mail.words.includes(word)).map(({ address }) => address)
      // Notes of the hours after an incident go where it goes, and again with one between them that came in late.
      const told = kind === 'incident' ? mailedTo : [...new Set(mailedTo)]
      const isNews = kind === 'incident' || (kind !== 'chat' && told.length > 0)
      const expected = !isNews ? [] : isTold || told.includes(client) ? [client, ARCHIVE] : [ARCHIVE]
      if (`${told.sort()}` !== `${expected.sort()}`) {
        problems.push(`${id} mails: ${word} went to ${told} in place of ${expected}`)
      }
    }
  }
  const reports = await backend.sql<{ type: ScheduledReportType; shifts: number; incidents: number | null }>(
    `select report_type as type, sum((metrics_snapshot ->> 'shifts')::int)::int as shifts,
       sum((metrics_snapshot ->> 'incidents')::int)::int as incidents
     from scheduled_reports r left join scheduled_report_logs l on l.scheduled_report_id = r.id
     where r.report_type <> 'incident_report' group by report_type`,
  )
  const incidents = [...counts.values()].reduce((sum, count) => sum + count.incidents, 0)
  const paid = [...counts.values()].filter(({ hours }) => hours).length
  for (const told of reports) {
    const expected = told.type === 'payroll_report' ? paid : shifts.length
    if (told.shifts !== expected || (told.incidents ?? incidents) !== incidents) {
      problems.push(`mails: ${JSON.stringify(told)} in place of ${expected} and ${incidents}`)
    }
  }
}

async function compareApprovals(problems: string[], { approvals }: Office): Promise<void> {
  const approved = await backend.sql<{ id: string; start: string; end: string }>(
    `select id, start_time as start, end_time as "end" from time_logs where status = 'APPROVED' and id = any ($1)`,
    [[...approvals.keys()]],
  )
  for (const { id, start, end } of approved) {
    const times = [Date.parse(start), Date.parse(end)]
    const isOther = approvals.get(id)?.some((time, n) => Math.abs(time - (times[n] ?? 0)) >= MINUTE)
    if (isOther) problems.push(`hours ${id}: approved with other times than ${start} and ${end}`)
  }
}
