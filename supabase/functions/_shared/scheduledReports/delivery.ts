import { DAY_MS, HOUR_MS } from '../../../../src/config/constants.ts'
import { AdminAlertType } from '../../../../src/types/alert.ts'
import { createStableId } from '../../../../src/utils/stableId.ts'
import { isEmailAddress, Refusal } from '../answers.ts'
import { createServiceClient, unwrap } from '../clients.ts'
import type { ServiceUser } from '../dailyLimits.ts'
import { MAX_RECIPIENTS, type Mail, sendMail, sendPatiently } from '../mail.ts'
import { chooseTimeZone } from '../reportClock.ts'
import type { ReportContent } from './content.ts'
import { findReportPeriod, findRequestedStart, type ReportPeriod } from './period.ts'
import { composeForReaders } from './readers.ts'
import { buildReportMail } from './reportMail.ts'
import { ALL_SITES, findToldSite, type ScheduleRow } from './schedule.ts'
import { createReportSource } from './source.ts'
import { createClock } from './words.ts'

/** A failing mail service gets so long to recover: the last try is over before the next daily report is due. */
const MAX_TRYING_MS = DAY_MS - HOUR_MS
const RETRY_PAUSE_MS = 1_800_000
/** So long a phone without a network may keep records of the last shifts, and a client of a slip may be back. */
const LAST_NEWS_MS = 31 * DAY_MS
/** Agencies set up a client's reports some days after the first shifts there, often because of what has happened. */
const FIRST_NEWS_MS = 7 * DAY_MS
/** Whoever pays by these mails would pay twice. */
const ON_REQUEST = 'This report was sent on request; others may tell the same shifts, too.'
const ON_REQUEST_PAYROLL = 'What was corrected or approved since the last regular one is in the next of them.'
const ON_REQUEST_FIRST_PAYROLL =
  'What is approved or corrected later may be in none of them, since no regular one has gone out yet: ask for this one again then'
const FIRST = 'The regular reports begin with this one; the next ones tell of no earlier days.'
const BROKEN_OFF = 'The delivery broke off. Some recipients may have the report.'

export interface Delivery {
  status: 'success' | 'partial' | 'failed'
  sent: string[]
  failed: string[]
  /** Why nothing, or not everything, was sent. */
  error: string | null
}

/**
 * Builds the report, mails it and records the delivery. `userId` is who asked for it; null for the timer, which may run
 * long after the report was `due`, and tries again for a day.
 */
export async function deliverScheduledReport(
  stored: ScheduleRow,
  userId: string | null,
  due = Date.now(),
): Promise<Delivery> {
  const timeZone = chooseTimeZone(stored.timezone)
  const isByTimer = userId === null
  const schedule = isByTimer ? stored : { ...stored, ...findToldBefore(stored, due) }
  const told = schedule.told_day && schedule.told_at ? { day: schedule.told_day, at: schedule.told_at } : null
  // Hours of earlier days would be paid twice.
  const firstDay = Date.parse(schedule.created_at) - (schedule.report_type === 'payroll_report' ? 0 : FIRST_NEWS_MS)
  const requested = findRequestedStart(schedule.frequency, schedule.day_of_week, timeZone, due)
  const isFirstAgain = schedule.told_before?.told_day === null
  const since = isByTimer ? firstDay : isFirstAgain ? Math.min(firstDay, requested) : requested
  const period = findReportPeriod(schedule.frequency, timeZone, due, told, since)
  // After the last shifts it goes out only with news.
  if (isByTimer && schedule.last_of) {
    const client = createServiceClient()
    if (!(await createReportSource(client, schedule, period, false).hasNews())) {
      if (Date.parse(schedule.told_at ?? schedule.created_at) < due - LAST_NEWS_MS) {
        unwrap(await client.from('scheduled_reports').delete().eq('id', schedule.id))
      }
      return { status: 'success', sent: [], failed: [], error: null }
    }
  }
  const recipients = listRecipients(schedule)
  let content: ReportContent | null = null
  let delivery: Delivery = { status: 'failed', sent: [], failed: recipients, error: BROKEN_OFF }
  // All tries of the timer are one delivery: nobody gets the report twice.
  const logId = userId ? crypto.randomUUID() : await createStableId('delivery', schedule.id, due)
  // The platform may stop the function in the middle: then this is what the agency learns.
  await record(logId, schedule, period, content, delivery)
  try {
    if (recipients.length === 0) throw new Refusal(400, 'This report has no recipients.')
    if (recipients.length > MAX_RECIPIENTS) {
      throw new Refusal(400, `A report can go to at most ${MAX_RECIPIENTS} recipients.`)
    }
    const readers = await composeForReaders(schedule, period, recipients)
    content = readers[0].content
    const origin = isByTimer ? !told && !schedule.last_of && FIRST : describeRequest(stored, timeZone)
    const mails = new Map<string, Omit<Mail, 'to'>>()
    for (const own of readers) {
      const summary = [own.content.summary, origin].filter(Boolean).join(' ')
      const mail = await buildReportMail(schedule, period, { ...own.content, summary })
      for (const address of own.addresses) mails.set(address, mail)
    }
    delivery = await sendToAll(mails, { id: userId, organizationId: schedule.organization_id }, logId)
  } catch (error) {
    if (!(error instanceof Refusal)) console.error('A scheduled report could not be built', error)
    const reason = error instanceof Refusal ? error.message : 'The report could not be built.'
    delivery = { status: 'failed', sent: [], failed: recipients, error: reason }
  }
  await record(logId, schedule, period, content, delivery)
  await plan(schedule, period, delivery, isByTimer, content?.toldHours)
  return delivery
}

/**
 * Of a report of the timer whose call the platform has broken: it is tried again, and in the end given up, like one that the
 * mail service refuses.
 */
export async function planBrokenDelivery(schedule: ScheduleRow): Promise<void> {
  const { id, told_day: day, told_at: at, recipients } = schedule
  const stored = createServiceClient().from('scheduled_reports').select('told_at').eq('id', id).maybeSingle()
  // The answer alone may have been lost.
  if (unwrap(await stored)?.told_at !== at) return
  const due = Date.parse(schedule.next_scheduled_at ?? '')
  const told = day && at ? { day, at } : null
  const since = Date.parse(schedule.created_at)
  const period = findReportPeriod(schedule.frequency, chooseTimeZone(schedule.timezone), due, told, since)
  await plan(schedule, period, { status: 'failed', sent: [], failed: recipients ?? [], error: BROKEN_OFF }, true)
}

/**
 * Whoever asks for a report, perhaps because the last regular one was lost, reads all that it told, also of earlier days. Of
 * hours no more than that: the next regular one tells what was corrected since, and would be paid besides.
 */
function findToldBefore({ told_at, told_before, report_type }: ScheduleRow, due: number): Partial<ScheduleRow> {
  const isRecent = told_at !== null && Date.parse(told_at) > due - LAST_NEWS_MS
  return {
    ...(isRecent && told_before ? told_before : { told_day: null, told_at: null, told_before: null }),
    ...(report_type === 'payroll_report' && { paid_at: told_at }),
  }
}

function describeRequest(schedule: ScheduleRow, timeZone: string): string {
  if (schedule.report_type !== 'payroll_report') return ON_REQUEST
  return `${ON_REQUEST} ${schedule.told_at ? ON_REQUEST_PAYROLL : describeFirstPayroll(schedule, timeZone)}`
}

/** Once the first regular one has gone out, whoever asks reads of that one's days. */
function describeFirstPayroll({ next_scheduled_at: next }: ScheduleRow, timeZone: string): string {
  const deadline = next ? `, before ${createClock([timeZone]).moment(Date.parse(next), timeZone)}` : ''
  return `${ON_REQUEST_FIRST_PAYROLL}${deadline}.`
}

function listRecipients({ recipients }: ScheduleRow): string[] {
  return [...new Set((recipients ?? []).map((address) => address.trim().toLowerCase()).filter(Boolean))]
}

/** A mail for each, so that clients do not see each other and one bad address stops nobody else's. */
async function sendToAll(mails: Map<string, Omit<Mail, 'to'>>, sender: ServiceUser, key: string): Promise<Delivery> {
  const sent: string[] = []
  const failed: string[] = []
  let error: string | null = null
  for (const [address, mail] of mails) {
    try {
      if (!isEmailAddress(address)) throw new Refusal(400, `"${address}" is not a valid email address.`)
      await sendPatiently(() => sendMail({ ...mail, to: [address] }, sender, `${key}:${address}`))
      sent.push(address)
    } catch (failure) {
      failed.push(address)
      error ??= failure instanceof Refusal ? failure.message : 'The email could not be sent.'
    }
  }
  return { status: failed.length === 0 ? 'success' : sent.length > 0 ? 'partial' : 'failed', sent, failed, error }
}

/** The mails are out: trouble with their record must not report them as failed, or they would be sent again. */
async function record(
  logId: string,
  schedule: ScheduleRow,
  period: ReportPeriod,
  content: ReportContent | null,
  { status, sent, failed, error }: Delivery,
): Promise<void> {
  const client = createServiceClient()
  const log = await client.from('scheduled_report_logs').upsert({
    id: logId,
    scheduled_report_id: schedule.last_of ?? schedule.id,
    sent_at: new Date().toISOString(),
    status,
    recipients_sent: sent,
    recipients_failed: failed,
    report_period_start: period.start.toISOString(),
    report_period_end: period.end.toISOString(),
    metrics_snapshot: content?.metrics,
    error_message: error,
  })
  if (log.error) console.error('The delivery of a scheduled report was not recorded', log.error)
}

/** What follows from a delivery for the schedule: another try, or what its card and its next mail say. */
async function plan(
  schedule: ScheduleRow,
  period: ReportPeriod,
  { status, failed, error }: Delivery,
  isByTimer: boolean,
  toldHours?: string[],
): Promise<void> {
  const { due, label } = period
  const now = Date.now()
  const retryTime = now + RETRY_PAUSE_MS
  const mayRetry = isByTimer && status !== 'success' && retryTime < due.getTime() + MAX_TRYING_MS
  const missing = failed.length > 0 ? ` to ${failed.join(', ')}` : ''
  const change = mayRetry
    ? { next_scheduled_at: due.toISOString(), retry_at: new Date(retryTime).toISOString() }
    : {
        ...(status !== 'failed' && { last_sent_at: new Date(now).toISOString(), send_count: schedule.send_count + 1 }),
        // Nobody can mend the address of a former client.
        ...((status !== 'failed' || schedule.last_of) && isByTimer && noteTold(schedule, period, toldHours)),
        ...(status === 'success' && { failure: null }),
        ...(status !== 'success' &&
          isByTimer && { failure: `The report for ${label} could not be delivered${missing}. ${error}` }),
      }
  const client = createServiceClient()
  const answer = await client.from('scheduled_reports').update(change).eq('id', schedule.id)
  if (answer.error) console.error('A scheduled report does not know its last delivery', answer.error)
  if (!isByTimer || mayRetry || status === 'success' || schedule.last_of) return
  // Who waits for it may be the only one who would notice.
  const alert = await client.from('admin_alerts').insert({
    type: AdminAlertType.REPORT_UNDELIVERED,
    organization_id: schedule.organization_id,
    details: `"${schedule.name}" for ${label} could not be delivered${missing}. Check its recipients under Settings, Email Reports.`,
    metadata: { actionUrl: '/dashboard#/settings' },
  })
  if (alert.error) console.error('Nobody was told of an undelivered report', alert.error)
}

/** Where the next mail by the timer goes on. */
function noteTold(schedule: ScheduleRow, period: ReportPeriod, toldHours?: string[]) {
  const { told_since, told_day, told_at, told_sites } = schedule
  return {
    told_since: told_since ?? period.days[0],
    told_day: period.lastDay,
    told_at: period.due.toISOString(),
    told_hours: toldHours,
    told_before: { told_day, told_at, told_sites },
    told_sites: { ...told_sites, ...noteSites(schedule, period) },
  }
}

function noteSites(schedule: ScheduleRow, { days, due, lastDay, told }: ReportPeriod): ScheduleRow['told_sites'] {
  return Object.fromEntries(
    (schedule.site_ids?.length ? schedule.site_ids : [ALL_SITES]).map((id) => {
      const since = (told && findToldSite(schedule, id, told)?.since) ?? days[0]
      return [id, { since, day: lastDay, at: due.toISOString() }]
    }),
  )
}
