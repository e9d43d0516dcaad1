import { REPORT_TYPE_LABELS, type ScheduledReportType } from '../../types/scheduledReport'
import type { Site } from '../../types/site'
import { groupBy } from '../../utils/groupBy'
import { backend, DEMO_PASSWORD } from '../backend'
import { postFunction } from '../functions'
import { type Agency, addressOf, DAY, HOUR, type Person, START } from './agency'
import { Device, type Page } from './device'
import { findWords, type Ledger } from './ledger'
import type { Dice, Life } from './play'

/** Where the mails of all sites go. */
export const ARCHIVE = 'archive@fortnight.test'

/** The office: its mails, its questions, and what it changes while officers are at work and afterwards. */
export class Office {
  readonly page: Page = new Device().open()
  /** By shift: the times that hold since a correction. */
  readonly corrections = new Map<string, [start: number, end: number]>()

  /** By the id of the hours: what was approved. */
  readonly approvals = new Map<string, [start: number, end: number]>()

  constructor(
    readonly boss: Person,
    private readonly agency: Agency,
    private readonly dice: Dice,
    private readonly ledger: Ledger,
  ) {}

  async open(): Promise<void> {
    await this.page.app.signIn(this.boss.email, DEMO_PASSWORD)
    const { id } = this.agency
    const sites = await backend.sql<{ id: string; client: string }>(
      'select id, client_name as client from sites where organization_id = $1',
      [id],
    )
    const add = (name: string, reportType: ScheduledReportType, address: string, siteIds?: string[]) =>
      this.page.app.createScheduledReport(id, {
        ...{ name, reportType, recipients: [address], siteIds, frequency: 'daily', includePdf: false },
        ...{ includeCharts: false, hourOfDay: 16, timezone: 'America/Los_Angeles', isActive: true },
      })
    for (const reportType of Object.keys(REPORT_TYPE_LABELS) as ScheduledReportType[]) {
      await add(reportType === 'incident_report' ? 'Incidents' : 'Figures', reportType, ARCHIVE)
    }
    for (const [client, own] of groupBy(sites, (site) => site.client)) {
      await add(
        'Incidents',
        'incident_report',
        addressOf(client),
        own.map((site) => site.id),
      )
    }
  }

  /** Until the last patrol has its report, and that its mails: a dead phone may add a day to each. */
  async *runJobs(): Life {
    while (Date.now() < Math.max(START + 14 * DAY, this.ledger.shifts.at(-1)?.startedAt ?? 0) + 4 * DAY) {
      const { status, body } = await postFunction('run-jobs', {}, backend.serviceKey)
      if (status !== 200) this.ledger.problems.push(`run-jobs: ${JSON.stringify(body)}`)
      yield Date.now() + 6 * HOUR
    }
  }

  async *live(): Life {
    const changes: Record<number, () => Promise<void>> = {
      3: () =>
        this.changeSite(0, 0, ({ checkpoints: [first, ...others], ...site }) => ({
          ...site,
          checkpoints: [
            ...others,
            { ...first, id: crypto.randomUUID(), name: 'Cellar' } as Site['checkpoints'][number],
          ],
        })),
      5: () => this.changeSite(0, 1, (site) => ({ ...site, name: 'Renamed', address: '99 New Street' })),
      7: () => this.changeSite(1, 0, (site) => ({ ...site, clientName: 'Cedar Foods' })),
      // A schedule that changes tells nothing twice, and leaves nothing out.
      8: () => this.moveSchedules(3),
      10: () => this.page.app.deleteSite(this.agency.siteIds[2]?.[1] ?? '', this.boss.id),
    }
    for (let day = 1; day < 15; day++) {
      yield START + (day + this.dice.roll()) * DAY
      await changes[day]?.()
      await this.askAssistant()
      await this.approveHours()
      await this.readSiteReport()
      if (this.dice.happens(0.7)) await this.correctHours()
      await this.page.settle()
    }
  }

  endPatrol(officer: Person): Promise<void> {
    return this.page.app.endPatrolAsAdmin(officer.id, this.agency.id)
  }

  private async moveSchedules(hourOfDay: number): Promise<void> {
    const { fetchScheduledReports, updateScheduledReport } = this.page.app
    for (const { id } of await fetchScheduledReports()) await updateScheduledReport(id, { hourOfDay })
  }

  private async changeSite(region: number, n: number, change: (site: Site) => Site): Promise<void> {
    const [site] = await this.page.app.fetchSitesById([this.agency.siteIds[region]?.[n] ?? ''])
    if (site) await this.page.app.saveSite(change(site), this.boss.id, site)
  }

  /** To end at the start of its last hour, which may have had an incident; or to begin and end on the hour. */
  private async correctHours(): Promise<void> {
    const { app } = this.page
    const reports = await app.fetchShiftReports(this.agency.id, 20)
    const report = this.dice.pick(reports)
    const { id, shiftId, shiftStartTime = 0, shiftEndTime = 0 } = report ?? {}
    if (!id || !shiftId || shiftEndTime - shiftStartTime < 2 * HOUR) return
    const [start, end] = this.dice.happens(0.5)
      ? [shiftStartTime, shiftEndTime - HOUR]
      : [Math.floor(shiftStartTime / HOUR) * HOUR, Math.floor(shiftEndTime / HOUR) * HOUR]
    const times = { newShiftStartTime: start, newShiftEndTime: end }
    const people = { correctedBy: this.boss.id, organizationId: this.agency.id }
    try {
      await app.correctShiftReportTimes({ reportId: id, ...times, ...people })
    } catch (error) {
      // The officer came from another site in that hour.
      if (String(error).includes('run into another shift')) return
      throw error
    }
    await app.regenerateShiftReportSummary(id)
    this.corrections.set(shiftId, [start, end])
    this.ledger.shifts
      .find((shift) => shift.id === shiftId)
      ?.story.push(`${new Date().toISOString().slice(5, 19)} corrected`)
  }

  /** Nobody is paid others than these without another look. */
  private async approveHours(): Promise<void> {
    const rows = await backend.sql<{ id: string; start: string; end: string }>(
      `select id, start_time as start, end_time as "end" from time_logs
       where organization_id = $1 and status = 'PENDING' order by start_time`,
      [this.agency.id],
    )
    for (const { id, start, end } of rows.filter(() => this.dice.happens(0.5))) {
      const [startTime, endTime] = [Date.parse(start), Date.parse(end)]
      await this.page.app.approveTimeLog({ id, date: startTime, startTime, endTime, status: 'PENDING' })
      this.approvals.set(id, [startTime, endTime])
    }
  }

  /** With officers on patrol there. */
  private async readSiteReport(): Promise<void> {
    const siteId = this.dice.pick(this.agency.siteIds.flat())
    const [from, to] = [new Date(Date.now() - 3 * DAY), new Date(Date.now() + DAY)]
    const summary = await this.page.app.generateSiteReportSummary(siteId, from, to, this.agency.id)
    const { officerFieldEventSummaries: rows = [], fieldEvents = [], officersWorked = [] } = summary ?? {}
    const total = rows.reduce((sum, { totalEvents }) => sum + totalEvents, 0)
    if (total !== fieldEvents.length || rows.some(({ guardId }) => !officersWorked.some(({ id }) => id === guardId))) {
      this.ledger.problems.push(`site report of ${siteId} on ${to.toISOString()}: its rows do not add up`)
    }
  }

  private async askAssistant(): Promise<void> {
    const readWords = async (types: string[]) => {
      const rows = await backend.sql(
        `select content, metadata ->> 'actionTaken' from log_entries
         where organization_id = $1 and type = any ($2) and timestamp > now() - interval '1 day'`,
        [this.agency.id, types],
      )
      return findWords(JSON.stringify(rows))
    }
    // A phone may send one meanwhile.
    const before = await readWords(['INCIDENT'])
    const question = { query: 'Which incidents happened?', context_type: 'admin' }
    const { data } = await this.page.app.callFunction('orchestrator', question)
    const after = await readWords(['INCIDENT', 'OBSERVATION', 'IMAGE', 'SYSTEM'])
    const told = findWords(`${data?.response}`)
    if (before.some((word) => !told.includes(word)) || told.some((word) => !after.includes(word))) {
      this.ledger.problems.push(`the assistant tells of ${told} in place of ${after}`)
    }
  }
}
