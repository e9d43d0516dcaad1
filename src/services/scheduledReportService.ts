/*
 * Reads, writes and sends scheduled reports through the backend client, and translates between the
 * snake_case rows of the tables and the camelCase objects of the app. Writes go through
 * validateInput and toColumns; the row that comes back goes through mapScheduledReportRow, so
 * callers get what is stored, not what they sent. Saving a form, switching a report on or off and
 * adding a site all end in updateScheduledReport. Both list merging and site adding first read the
 * stored report, because it may differ from what the caller last saw.
 */
import { createLogger } from '../config/logger'
import type {
  ScheduleColumns,
  ScheduledReport,
  ScheduledReportInput,
  ScheduledReportLog,
  ScheduledReportSendResult,
} from '../types/scheduledReport'
import { readFailureMessage } from '../utils/describeFailure'
import { pickChanges } from '../utils/pickChanges'
import { validateOptionalEmail, validateRequiredText } from '../utils/validation'
import { expectChange, logFailure, readAnswer, readChangedRow, retryChange } from './backend/backendAnswers'
import { readDeviceSession } from './backend/deviceSession'
import { invokeForAnswer } from './backend/functionCalls'
import { requireBackendClient } from './backendClient'

const logger = createLogger('ScheduledReportService')

const MAX_NAME_LENGTH = 300
const SEND_FAILED = 'Failed to send report'

interface ScheduledReportRow extends ScheduleColumns {
  day_of_month: number
  hour_of_day: number
  is_active: boolean
  stop_reason: string | null
  last_sent_at: string | null
  retry_at?: string | null
  failure?: string | null
  created_at: string
  updated_at: string
}

interface ScheduledReportLogRow {
  id: string
  scheduled_report_id: string
  sent_at: string
  status: string
  recipients_sent: string[] | null
  recipients_failed: string[] | null
  report_period_start: string | null
  report_period_end: string | null
  metrics_snapshot: Record<string, unknown> | null
  error_message: string | null
  created_at: string
}

export async function fetchScheduledReports(): Promise<ScheduledReport[]> {
  // The id settles the order of reports with the same creation time, so that they do not swap
  // places between two calls.
  const query = schedules().select('*').order('created_at', { ascending: false }).order('id')
  return (await logFailure(logger, 'Failed to fetch scheduled reports', readAnswer<ScheduledReportRow[]>(query))).map(
    mapScheduledReportRow,
  )
}

export async function fetchScheduledReportById(id: string): Promise<ScheduledReport | null> {
  // An id without a row gives null here, not an error; saveScheduledReport and
  // addSiteToScheduledReport both handle that null.
  const query = schedules().select('*').eq('id', id).maybeSingle()
  const row = await logFailure(logger, 'Failed to fetch scheduled report', readAnswer<ScheduledReportRow | null>(query))
  return row && mapScheduledReportRow(row)
}

export async function createScheduledReport(
  organizationId: string,
  input: ScheduledReportInput,
): Promise<ScheduledReport> {
  requireBackendClient()
  validateInput(input)
  logger.info('Creating scheduled report')
  const session = await readDeviceSession()
  // The id is fixed before the first attempt, so that a retry after a lost answer writes the same
  // row again instead of adding a second report. isActive is taken out: a new report gets the
  // table's default for it, whatever the input says.
  const { id = crypto.randomUUID(), isActive: _, ...values } = input
  const row = { id, ...toColumns(values), organization_id: organizationId, created_by: session?.user.id ?? null }
  // The request is built inside the callback, so that each attempt sends a new one.
  const creation = retryChange(() => readAnswer<ScheduledReportRow>(schedules().upsert(row).select('*').single()))
  return mapScheduledReportRow(await logFailure(logger, 'Failed to create scheduled report', creation))
}

/** Writes only the fields given. */
export async function updateScheduledReport(
  id: string,
  changes: Partial<ScheduledReportInput>,
): Promise<ScheduledReport> {
  const table = schedules()
  validateInput(changes)
  // The backend skips an update without any column, and then finds no row: the id is always one.
  const update = table
    .update({ id, ...toColumns(changes) })
    .eq('id', id)
    .select('*')
    .maybeSingle()
  return mapScheduledReportRow(
    await logFailure(logger, 'Error updating scheduled report:', readChangedRow<ScheduledReportRow>(update)),
  )
}

/**
 * Writes what was changed in the copy that a form began with, perhaps hours ago: of the lists, who was added and who was taken
 * away. A stopped report starts again, unless all that it has are deleted sites.
 */
export async function saveScheduledReport(
  input: ScheduledReportInput,
  copy: ScheduledReport,
): Promise<ScheduledReport> {
  // False only if the copy had nothing but deleted sites and the input adds none. With deleted
  // sites A and B in the copy, an input of A and B gives false, while A, B and C gives true
  // because C is new. An input of null, which stands for all sites, gives true as well.
  const hasSites = !copy.hasOnlyDeletedSites || !input.siteIds?.every((id) => copy.siteIds?.includes(id))
  const changes = pickChanges<ScheduledReportInput>({ ...input, isActive: hasSites }, [copy])
  // The lists are merged into what is stored now, since the copy may be out of date.
  const stored = await fetchScheduledReportById(copy.id)
  for (const field of ['recipients', 'siteIds', 'guardIds'] as const) {
    const [chosen, before, now] = [changes[field], copy[field], stored?.[field]]
    // Merging needs a list on all three sides. Otherwise the field stays as pickChanges left it,
    // so that a change to or from null is written whole.
    if (!chosen || !before || !now) continue
    // Keeps what is stored unless this form took it away. With A and B before, B and C chosen and
    // A, B and D stored now, A goes, B stays, and D stays because somebody else added it.
    const kept = now.filter((id) => chosen.includes(id) || !before.includes(id))
    // Then comes what this form added, here C, which makes B, D, C; the set drops an entry that
    // both sides added. An entry that somebody else removed does not return just because the form
    // still shows it. So the result can be empty: A and B before, B chosen, only A stored now.
    changes[field] = [...new Set([...kept, ...chosen.filter((id) => !before.includes(id))])]
    // None would mean all sites and officers.
    if (changes[field].length === 0) throw new Error('Somebody else has changed this report. Please open it again.')
  }
  return updateScheduledReport(copy.id, changes)
}

/** The report may have got other sites since it was offered. One that has stopped with its last site goes on. */
export async function addSiteToScheduledReport(id: string, siteId: string): Promise<void> {
  const stored = await fetchScheduledReportById(id)
  // Null stands for all sites, so there is nothing to add, and writing a list would narrow the
  // report to one site. A report that is gone, or has the site already, also ends here without an
  // error.
  if (!stored?.siteIds || stored.siteIds.includes(siteId)) return
  const siteIds = [...stored.siteIds, siteId]
  // False turns into undefined, which leaves is_active out of the request: a report that was
  // switched off while it still had a site stays off.
  await updateScheduledReport(id, { siteIds, isActive: stored.hasOnlyDeletedSites || undefined })
}

export async function deleteScheduledReport(id: string): Promise<void> {
  // Deleting no row is not an error to the backend, so the count is requested for expectChange to
  // look at.
  const deletion = schedules().delete({ count: 'exact' }).eq('id', id)
  await logFailure(logger, 'Error deleting scheduled report:', expectChange(deletion))
}

/**
 * The names stay in snake_case because fetchReportsOfLeaver hands on the answer of the database
 * function without mapping it.
 */
export interface ReportOfLeaver {
  name: string
  /** With its reader, or with whoever decided where hours go. */
  is_stopped: boolean
  is_reader: boolean
  /** It is about chosen officers, of whom this is one. */
  is_subject: boolean
  /** Addresses that the leaver has chosen, of neither a colleague nor a client. */
  strangers: string[]
}

/** The reports that the removal of a person concerns. */
export function fetchReportsOfLeaver(userId: string): Promise<ReportOfLeaver[]> {
  return readAnswer(requireBackendClient().rpc('list_reports_of_leaver', { p_user_id: userId }))
}

export function toggleScheduledReportActive(id: string, isActive: boolean): Promise<ScheduledReport> {
  return updateScheduledReport(id, { isActive })
}

/** The latest deliveries first. */
export async function fetchScheduledReportLogs(scheduledReportId: string, limit = 20): Promise<ScheduledReportLog[]> {
  const query = requireBackendClient()
    .from('scheduled_report_logs')
    .select('*')
    .eq('scheduled_report_id', scheduledReportId)
    .order('sent_at', { ascending: false })
    .limit(limit)
  const rows = await logFailure(
    logger,
    'Error fetching scheduled report logs:',
    readAnswer<ScheduledReportLogRow[]>(query),
  )
  return rows.map(toLog)
}

/** A failure comes back in the result. */
export async function sendScheduledReportNow(id: string): Promise<ScheduledReportSendResult> {
  // Stands outside the try, so an error thrown here rejects the promise instead of becoming a
  // result.
  requireBackendClient()
  try {
    return readSendReply(await invokeForAnswer<unknown>('send-scheduled-report', { scheduledReportId: id }))
  } catch (error) {
    logger.error('Error sending scheduled report:', error)
    return { success: false, error: readFailureMessage(error, SEND_FAILED) }
  }
}

/**
 * Null recipients become an empty list, but null siteIds and guardIds stay null, because there
 * null means all. hasOnlyDeletedSites needs at least one chosen site, as every() is true for an
 * empty list: sites A and B with only A in left_sites give false, with both true. A pending
 * retry_at takes precedence over next_scheduled_at.
 */
export function mapScheduledReportRow(row: ScheduledReportRow): ScheduledReport {
  return {
    id: row.id,
    organizationId: row.organization_id,
    name: row.name,
    reportType: row.report_type,
    frequency: row.frequency,
    recipients: row.recipients ?? [],
    includePdf: row.include_pdf,
    includeCharts: row.include_charts,
    siteIds: row.site_ids,
    leftSites: row.left_sites,
    hasOnlyDeletedSites:
      !!row.site_ids?.length && row.site_ids.every((id) => row.left_sites.some(({ site_id }) => site_id === id)),
    guardIds: row.guard_ids,
    dayOfWeek: row.day_of_week,
    dayOfMonth: row.day_of_month,
    hourOfDay: row.hour_of_day,
    timezone: row.timezone,
    isActive: row.is_active,
    stopReason: row.stop_reason,
    lastSentAt: row.last_sent_at,
    nextScheduledAt: row.retry_at ?? row.next_scheduled_at,
    failure: row.failure ?? null,
    sendCount: row.send_count,
    createdAt: row.created_at,
    updatedAt: row.updated_at,
    createdBy: row.created_by,
  }
}

/**
 * Gets the client at each call, so that loading this module does not yet need a configured
 * backend.
 */
function schedules() {
  return requireBackendClient().from('scheduled_reports')
}

function validateInput({ name, recipients }: Partial<ScheduledReportInput>): void {
  // An update may leave the name out, but a name that is given is checked even when it is empty.
  if (name !== undefined) validateRequiredText(name, 'Report name', MAX_NAME_LENGTH)
  recipients?.forEach((address, i) => {
    validateOptionalEmail(address, `Recipient ${i + 1}`)
  })
}

/** Fields that are not given stay out of the request; the table has their defaults. */
function toColumns(input: Partial<ScheduledReportInput>): Partial<ScheduledReportRow> {
  // Undefined values vanish when the request is turned into JSON, whereas null is sent and
  // overwrites the column. That is how siteIds set to null widens a report to all sites.
  return {
    name: input.name,
    report_type: input.reportType,
    frequency: input.frequency,
    recipients: input.recipients,
    include_pdf: input.includePdf,
    include_charts: input.includeCharts,
    site_ids: input.siteIds,
    guard_ids: input.guardIds,
    day_of_week: input.dayOfWeek,
    day_of_month: input.dayOfMonth,
    hour_of_day: input.hourOfDay,
    timezone: input.timezone,
    is_active: input.isActive,
  }
}

function toLog(row: ScheduledReportLogRow): ScheduledReportLog {
  return {
    id: row.id,
    scheduledReportId: row.scheduled_report_id,
    sentAt: row.sent_at,
    status: row.status,
    recipientsSent: row.recipients_sent ?? [],
    recipientsFailed: row.recipients_failed ?? [],
    reportPeriodStart: row.report_period_start,
    reportPeriodEnd: row.report_period_end,
    metricsSnapshot: row.metrics_snapshot ?? {},
    errorMessage: row.error_message,
    createdAt: row.created_at,
  }
}

/**
 * Accepts any reply, since its shape is not checked before. A non-empty error text wins even over
 * success: true. Without one, only an explicit success: false counts as failure, so an empty
 * object or a reply that is no object is a success. Optional fields of the wrong type are left
 * out.
 */
function readSendReply(reply: unknown): ScheduledReportSendResult {
  if (typeof reply !== 'object' || reply === null) return { success: true }
  const { success, queued, alreadyQueued, jobId, message, error } = reply as Record<string, unknown>
  if (typeof error === 'string' && error) return { success: false, error }
  return {
    success: success !== false,
    ...(queued === true && { queued }),
    ...(alreadyQueued === true && { alreadyQueued }),
    ...(typeof jobId === 'string' && { jobId }),
    ...(typeof message === 'string' && { message }),
  }
}
