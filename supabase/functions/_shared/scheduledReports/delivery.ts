import { FREQUENCY_LABELS, REPORT_TYPE_LABELS } from '../../../../src/types/scheduledReport.ts'
import { encodeBase64, encodeBase64Utf8 } from '../../../../src/utils/base64.ts'
import { createStableId } from '../../../../src/utils/stableId.ts'
import { findReplyAddress, readLetterhead } from '../agency.ts'
import { isEmailAddress, Refusal } from '../answers.ts'
import { createServiceClient } from '../clients.ts'
import type { ServiceUser } from '../dailyLimits.ts'
import type { FactTable } from '../figures.ts'
import { MAX_RECIPIENTS, type Mail, sendMail, sendPatiently } from '../mail.ts'
import { renderMail } from '../mailTemplate.ts'
import { createPdf, isDrawable } from '../pdf.ts'
import { isPrintable } from '../pdfParts.ts'
import { chooseTimeZone } from '../reportClock.ts'
import { composeReport, type ReportContent } from './content.ts'
import { layOutScheduledReport } from './pdf.ts'
import { findReportPeriod, type ReportPeriod } from './period.ts'
import { createReportSource, type ScheduleRow } from './source.ts'

/** Mail clients cut long mails off. */
const MAX_ROWS_IN_MAIL = 40
/** The platform stops functions that compute for longer than two seconds. */
const MAX_ROWS_ON_PAPER = 1500
/** A failing mail service gets so long to recover. */
const MAX_TRYING_MS = 86_400_000
const RETRY_PAUSE_MS = 1_800_000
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
  schedule: ScheduleRow,
  userId: string | null,
  due = Date.now(),
): Promise<Delivery> {
  const timeZone = chooseTimeZone(schedule.timezone)
  const isByTimer = userId === null
  const told =
    isByTimer && schedule.told_day && schedule.told_at ? { day: schedule.told_day, at: schedule.told_at } : null
  const period = findReportPeriod(schedule.frequency, timeZone, due, told)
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
    const source = createReportSource(createServiceClient(), schedule, period)
    content = await composeReport(schedule.report_type, { source, period })
    const sender = { id: userId, organizationId: schedule.organization_id }
    delivery = await sendToAll(recipients, await buildMail(schedule, period, content), sender, logId)
  } catch (error) {
    if (!(error instanceof Refusal)) console.error('A scheduled report could not be built', error)
    const reason = error instanceof Refusal ? error.message : 'The report could not be built.'
    delivery = { status: 'failed', sent: [], failed: recipients, error: reason }
  }
  await record(logId, schedule, period, content, delivery)
  await plan(schedule, period, delivery, isByTimer)
  return delivery
}

function listRecipients({ recipients }: ScheduleRow): string[] {
  return [...new Set((recipients ?? []).map((address) => address.trim().toLowerCase()).filter(Boolean))]
}

async function buildMail(
  schedule: ScheduleRow,
  period: ReportPeriod,
  content: ReportContent,
): Promise<Omit<Mail, 'to'>> {
  const head = await readLetterhead(schedule.organization_id)
  const logoUrl = head?.logoUrl && (await isDrawable(head.logoUrl)) ? head.logoUrl : null
  const agency = head?.name || 'Your security agency'
  const type = REPORT_TYPE_LABELS[schedule.report_type]
  const clocks = describeClocks(content.timeZones)
  const tables = content.tables.map((table) => shorten(table, MAX_ROWS_ON_PAPER, agency))
  const paper = { title: schedule.name, subtitle: type, period: period.label, clocks }
  const mail = {
    agency: head,
    heading: schedule.name,
    subtitle: `${type}, ${period.label}`,
    paragraphs: [content.summary],
    figures: content.figures,
    charts: schedule.include_charts && content.chart.bars.some(({ value }) => value > 0) ? [content.chart] : [],
    footnote:
      `${agency} sends this report ${FREQUENCY_LABELS[schedule.frequency].toLowerCase()}; they can change or stop it for you. ${clocks}`.trim(),
  }
  const attach = async () => {
    if (!isPrintable(JSON.stringify([schedule.name, head?.name, content]))) {
      const page = encodeBase64Utf8(renderMail({ ...mail, tables }).html)
      return { filename: toFileName(schedule.name, period, 'html'), content: page }
    }
    const layout = layOutScheduledReport({ ...paper, agency: head && { ...head, logoUrl } }, { ...content, tables })
    return { filename: toFileName(schedule.name, period, 'pdf'), content: encodeBase64(await createPdf(layout)) }
  }
  return {
    subject: `${schedule.name}: ${period.label}`,
    replyTo: await findReplyAddress(schedule.organization_id, schedule.created_by),
    ...renderMail({
      ...mail,
      tables: content.tables.map((table) => shorten(table, MAX_ROWS_IN_MAIL, agency, schedule.include_pdf)),
    }),
    attachments: schedule.include_pdf ? [await attach()] : undefined,
  }
}

/** Whoever reads this has no app to look it up. */
function shorten(table: FactTable, maxRows: number, agency: string, hasPdf = false): FactTable {
  const rest = table.rows.length - maxRows
  if (rest <= 0) return table
  const isAttached = hasPdf && table.rows.length <= MAX_ROWS_ON_PAPER
  const place = isAttached ? 'The attached report lists them all.' : `Ask ${agency} for the full list.`
  return { ...table, rows: table.rows.slice(0, maxRows), remark: `${rest} more. ${place}` }
}

function describeClocks([first, ...others]: string[] = []): string {
  if (!first) return ''
  return others.length > 0 ? 'All times are those of the site.' : `All times in ${first.replaceAll('_', ' ')}.`
}

function toFileName(name: string, { days }: ReportPeriod, extension: string): string {
  const safeName = name
    .replace(/[^\p{L}\p{N}]+/gu, '_')
    .replace(/^_|_$/g, '')
    .slice(0, 80)
  return `${safeName || 'Report'}_${days[0]}.${extension}`
}

/** A mail for each, so that clients do not see each other and one bad address stops nobody else's. */
async function sendToAll(
  recipients: string[],
  mail: Omit<Mail, 'to'>,
  sender: ServiceUser,
  key: string,
): Promise<Delivery> {
  const sent: string[] = []
  const failed: string[] = []
  let error: string | null = null
  for (const address of recipients) {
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
    scheduled_report_id: schedule.id,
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
  { due, days, label }: ReportPeriod,
  { status, failed, error }: Delivery,
  isByTimer: boolean,
): Promise<void> {
  const now = Date.now()
  const retryTime = now + RETRY_PAUSE_MS
  const mayRetry = isByTimer && status !== 'success' && retryTime < due.getTime() + MAX_TRYING_MS
  const missing = failed.length > 0 ? ` to ${failed.join(', ')}` : ''
  const change = mayRetry
    ? { next_scheduled_at: due.toISOString(), retry_at: new Date(retryTime).toISOString() }
    : {
        ...(status !== 'failed' && { last_sent_at: new Date(now).toISOString(), send_count: schedule.send_count + 1 }),
        ...(status !== 'failed' && isByTimer && { told_day: days.at(-1), told_at: due.toISOString() }),
        ...(status === 'success' && { failure: null }),
        ...(status !== 'success' &&
          isByTimer && { failure: `The report for ${label} could not be delivered${missing}. ${error}` }),
      }
  const answer = await createServiceClient().from('scheduled_reports').update(change).eq('id', schedule.id)
  if (answer.error) console.error('A scheduled report does not know its last delivery', answer.error)
}
