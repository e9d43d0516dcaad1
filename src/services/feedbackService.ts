import { HOUR_MS } from '../config/constants'
import { createLogger } from '../config/logger'
import type {
  FeedbackPriority,
  FeedbackResponse,
  FeedbackStats,
  FeedbackStatus,
  FeedbackTicket,
  FeedbackTicketFilters,
  FeedbackType,
  NewFeedbackResponse,
  NewFeedbackTicket,
} from '../types/feedback'
import { buildContainsFilter } from '../utils/containsFilter'
import { groupBy } from '../utils/groupBy'
import { buildTicketClosedMail, buildTicketResponseMail } from '../utils/ticketMail'
import { isValidEmail } from '../utils/validation'
import {
  expectChange,
  logFailure,
  ONCE_BY_ID,
  readAllPages,
  readAnswer,
  readCountedPage,
  retryChange,
} from './backend/backendAnswers'
import { invokeFunction } from './backend/functionCalls'
import { requireBackendClient } from './backendClient'
import { sendEmail } from './resendService'

export { FEEDBACK_PRIORITY_LABELS, FEEDBACK_STATUS_LABELS, FEEDBACK_TYPE_LABELS } from '../types/feedback'

const logger = createLogger('FeedbackService')

const MAX_PAGE_SIZE = 100
const STATS_PAGE_SIZE = 10_000
/** The server puts in the address of the support desk. */
const SUPPORT = { bcc: 'support', replyTo: 'support' }

interface TicketRow {
  id: string
  ticket_number: number
  organization_id: string
  organization_name: string | null
  user_id: string
  user_name: string
  user_email: string
  user_role: string
  type: FeedbackType
  subject: string
  message: string
  rating: number | null
  status: FeedbackStatus
  priority: FeedbackPriority
  metadata: Record<string, unknown> | null
  created_at: string
  updated_at: string
  resolved_at: string | null
}

interface ResponseRow {
  id: string
  ticket_id: string
  responder_id: string
  responder_name: string
  responder_email: string
  message: string
  is_internal: boolean
  created_at: string
}

/** Stores a ticket and tells the operators by mail, without waiting for it. Sent again under the same id, it stands once. */
export async function createFeedbackTicket(ticket: NewFeedbackTicket): Promise<FeedbackTicket> {
  logger.info('Creating feedback ticket', { type: ticket.type, userId: ticket.userId })
  const { id = crypto.randomUUID() } = ticket
  const row = {
    id,
    organization_id: ticket.organizationId,
    user_id: ticket.userId,
    user_name: ticket.userName,
    user_email: ticket.userEmail,
    user_role: ticket.userRole,
    type: ticket.type,
    subject: ticket.subject,
    message: ticket.message,
    rating: ticket.rating || null,
    status: 'open',
    priority: ticket.type === 'bug_report' ? 'high' : 'medium',
    metadata: {
      ...ticket.metadata,
      userAgent: globalThis.navigator?.userAgent ?? null,
      platform: globalThis.navigator?.platform ?? null,
      submittedAt: new Date().toISOString(),
    },
  }
  const creation = retryChange(async () => {
    await readAnswer(tickets().upsert(row, ONCE_BY_ID))
    return readAnswer<TicketRow>(tickets().select('*').eq('id', id).single())
  })
  const stored = mapFeedbackTicketRow(await logFailure(logger, 'Failed to create feedback ticket', creation))
  logger.info('Feedback ticket created', stored.id)
  notifySuperAdminsOfTicket(stored).catch((error) => logger.warn('Failed to send new ticket notification email', error))
  return stored
}

export async function fetchFeedbackTickets(
  filters: FeedbackTicketFilters = {},
  page = 1,
  pageSize = 20,
): Promise<{ tickets: FeedbackTicket[]; total: number }> {
  logger.info('Fetching feedback tickets', { filters, page })
  const size = Math.min(MAX_PAGE_SIZE, Math.max(1, pageSize))
  let query = tickets().select('*', { count: 'exact' })
  if (filters.status) query = query.eq('status', filters.status)
  if (filters.type) query = query.eq('type', filters.type)
  if (filters.priority) query = query.eq('priority', filters.priority)
  if (filters.organizationId) query = query.eq('organization_id', filters.organizationId)
  if (filters.userId) query = query.eq('user_id', filters.userId)
  if (filters.startDate) query = query.gte('created_at', filters.startDate.toISOString())
  if (filters.endDate) query = query.lte('created_at', filters.endDate.toISOString())
  if (filters.search) {
    // Longer ones are phone numbers, and the database refuses them here.
    const ticketNumber = filters.search.match(/^#?(\d{1,9})$/)?.[1]
    query = ticketNumber
      ? query.eq('ticket_number', ticketNumber)
      : query.or(
          buildContainsFilter(['subject', 'message', 'user_name', 'user_email', 'organization_name'], filters.search),
        )
  }
  const sorted = query.order('created_at', { ascending: false }).order('id')
  const reading = readCountedPage<TicketRow>(Math.max(1, page), size, (first, last) => sorted.range(first, last))
  const { rows, total } = await logFailure(logger, 'Failed to fetch feedback tickets', reading)
  const responses = await fetchResponsesByTicket(rows.map((row) => row.id))
  return { tickets: rows.map((row) => mapFeedbackTicketRow(row, responses.get(row.id))), total }
}

export async function fetchFeedbackTicketById(id: string): Promise<FeedbackTicket | null> {
  const query = readAnswer<TicketRow | null>(tickets().select('*').eq('id', id).maybeSingle())
  const row = await logFailure(logger, 'Failed to fetch feedback ticket', query)
  if (!row) return null
  const responses = await fetchResponsesByTicket([id])
  return mapFeedbackTicketRow(row, responses.get(id))
}

export async function fetchUserFeedbackTickets(userId: string): Promise<FeedbackTicket[]> {
  const query = tickets().select('*').eq('user_id', userId).order('created_at', { ascending: false })
  const rows = await logFailure(logger, 'Failed to fetch user feedback tickets', readAnswer<TicketRow[]>(query))
  const responses = await fetchResponsesByTicket(rows.map((row) => row.id))
  return rows.map((row) => mapFeedbackTicketRow(row, responses.get(row.id)))
}

export async function updateFeedbackStatus(ticketId: string, status: FeedbackStatus): Promise<void> {
  logger.info('Updating feedback status', { ticketId, status })
  const now = new Date().toISOString()
  const isDone = status === 'resolved' || status === 'closed'
  const values = { status, updated_at: now, ...(isDone && { resolved_at: now }) }
  await changeTicket(ticketId, values, 'Failed to update feedback status')
}

export async function updateFeedbackPriority(ticketId: string, priority: FeedbackPriority): Promise<void> {
  logger.info('Updating feedback priority', { ticketId, priority })
  const values = { priority, updated_at: new Date().toISOString() }
  await changeTicket(ticketId, values, 'Failed to update feedback priority')
}

/** An open ticket is then in progress. */
export async function addFeedbackResponse(response: NewFeedbackResponse): Promise<FeedbackResponse> {
  logger.info('Adding feedback response', response.ticketId)
  const row = {
    id: response.id,
    ticket_id: response.ticketId,
    responder_id: response.responderId,
    responder_name: response.responderName,
    responder_email: response.responderEmail,
    message: response.message,
    is_internal: response.isInternal ?? false,
  }
  const insertion = requireBackendClient().from('feedback_responses').insert(row).select('*').single()
  const stored = await logFailure(logger, 'Failed to add feedback response', readAnswer<ResponseRow>(insertion))
  // The answer counts, whatever becomes of this.
  await tickets()
    .update({ updated_at: new Date().toISOString(), status: 'in_progress' })
    .eq('id', response.ticketId)
    .eq('status', 'open')
  return mapFeedbackResponseRow(stored)
}

export async function getFeedbackStats(): Promise<FeedbackStats> {
  logger.info('Fetching feedback statistics')
  const columns = 'id, type, status, priority, rating, created_at, resolved_at'
  const reading = readAllPages<TicketRow>(STATS_PAGE_SIZE, (first, last) =>
    tickets().select(columns).order('id').range(first, last),
  )
  const rows = await logFailure(logger, 'Failed to fetch feedback stats', reading)
  const ratings = rows.flatMap((row) => row.rating || [])
  const hours = rows.flatMap((row) =>
    row.resolved_at ? (Date.parse(row.resolved_at) - Date.parse(row.created_at)) / HOUR_MS : [],
  )
  const stats: FeedbackStats = {
    total: rows.length,
    byStatus: { open: 0, in_progress: 0, resolved: 0, closed: 0 },
    byType: { feedback: 0, support: 0, bug_report: 0, feature_request: 0 },
    byPriority: { low: 0, medium: 0, high: 0, urgent: 0 },
    averageRating: average(ratings),
    averageResolutionTimeHours: average(hours),
  }
  for (const { status, type, priority } of rows) {
    if (status in stats.byStatus) stats.byStatus[status]++
    if (type in stats.byType) stats.byType[type]++
    if (priority in stats.byPriority) stats.byPriority[priority]++
  }
  return stats
}

/** Sends an answer to whoever opened the ticket; without an address nothing happens. */
export async function sendTicketResponseEmail(
  ticket: FeedbackTicket,
  response: string,
  responderName: string,
): Promise<void> {
  if (!ticket.userEmail) return logger.warn('Cannot send response notification - no user email', ticket.id)
  const mail = {
    to: await readAddresses(ticket),
    ...buildTicketResponseMail(ticket, response, responderName),
    ...SUPPORT,
  }
  await logFailure(logger, 'Failed to send response notification email', sendEmail(mail))
  logger.info('Response notification email sent', { ticketId: ticket.id, to: mail.to })
}

export async function sendTicketClosedEmail(ticket: FeedbackTicket): Promise<void> {
  if (!ticket.userEmail) return logger.warn('Cannot send closed notification - no user email', ticket.id)
  const mail = { to: await readAddresses(ticket), ...buildTicketClosedMail(ticket), ...SUPPORT }
  await logFailure(logger, 'Failed to send ticket closed notification email', sendEmail(mail))
  logger.info('Ticket closed notification email sent', ticket.id)
}

export function mapFeedbackTicketRow(row: TicketRow, responses: FeedbackResponse[] = []): FeedbackTicket {
  return {
    id: row.id,
    ticketNumber: row.ticket_number,
    organizationId: row.organization_id,
    organizationName: row.organization_name ?? undefined,
    userId: row.user_id,
    userName: row.user_name,
    userEmail: row.user_email,
    userRole: row.user_role,
    type: row.type,
    subject: row.subject,
    message: row.message,
    rating: row.rating || undefined,
    status: row.status,
    priority: row.priority,
    responses,
    metadata: row.metadata ?? undefined,
    createdAt: Date.parse(row.created_at),
    updatedAt: Date.parse(row.updated_at),
    resolvedAt: row.resolved_at ? Date.parse(row.resolved_at) : undefined,
  }
}

export function mapFeedbackResponseRow(row: ResponseRow): FeedbackResponse {
  return {
    id: row.id,
    ticketId: row.ticket_id,
    responderId: row.responder_id,
    responderName: row.responder_name,
    responderEmail: row.responder_email,
    message: row.message,
    isInternal: row.is_internal,
    createdAt: Date.parse(row.created_at),
  }
}

/** The server writes this mail, and knows the operators' addresses. */
async function notifySuperAdminsOfTicket({ id }: FeedbackTicket): Promise<void> {
  await retryChange(() => invokeFunction('send-email', { to: 'operators', ticketId: id }))
  logger.info('New ticket notification sent to super admins', id)
}

/** That of the sign-in may be dead, and nobody has confirmed that of the profile: a slip in it must not stop the mail. */
async function readAddresses({ userId, userEmail }: FeedbackTicket): Promise<string[]> {
  const { data } = await requireBackendClient().from('profiles').select('email').eq('id', userId).maybeSingle()
  const email = String(data?.email ?? '').trim()
  const isAnother = email.toLowerCase() !== userEmail.toLowerCase()
  return isAnother && isValidEmail(email) && !/[,;<>]/.test(email) ? [userEmail, email] : [userEmail]
}

function tickets() {
  return requireBackendClient().from('feedback_tickets')
}

async function changeTicket(id: string, values: Partial<TicketRow>, failure: string): Promise<void> {
  await logFailure(logger, failure, expectChange(tickets().update(values, { count: 'exact' }).eq('id', id)))
}

/** Answers are an addition: a failed look-up leaves them out. */
async function fetchResponsesByTicket(ticketIds: string[]): Promise<Map<string, FeedbackResponse[]>> {
  if (ticketIds.length === 0) return new Map()
  const { data } = await requireBackendClient()
    .from('feedback_responses')
    .select('*')
    .in('ticket_id', ticketIds)
    .order('created_at')
  return groupBy((data ?? []).map(mapFeedbackResponseRow), ({ ticketId }) => ticketId)
}

function average(values: number[]): number {
  return values.length > 0 ? values.reduce((sum, value) => sum + value, 0) / values.length : 0
}
