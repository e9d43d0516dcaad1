/*
 * Sends mails through two edge functions, one for general mails and one for invitations. The
 * report senders check the recipients, build the mail with the agency's details and hand it to
 * `sendEmail`; invitations are posted directly. Both ways share one helper that obtains a token,
 * repeats a refused request with a renewed one and limits the wait. Between calls the module
 * remembers the ids of unanswered mails, in memory, so a reload forgets them.
 */
import { createLogger } from '../config/logger'
import type { InviteEmailRequest, SendEmailRequest, SiteReportEmailRequest } from '../types/mail'
import type { ShiftReport } from '../types/shiftReport'
import { buildReportMail, buildSiteReportMail } from '../utils/reports/reportMail'
import { correctPeriod, describeCorrection } from '../utils/reports/reportState'
import { withTimeout } from '../utils/withTimeout'
import { postToFunction } from './backend/functionCalls'
import { fetchWithSessionRetry } from './backend/functionSession'
import { backendClient } from './backendClient'
import { fetchOwnAgency } from './organizationService'

export { reportMarkdownToEmailHtml } from '../utils/reports/reportMail'

const logger = createLogger('ResendService')

/**
 * A token with 45 s left is renewed first, one with 90 s left is used as it is.
 */
const REFRESH_BEFORE_EXPIRY_MS = 60_000
/** Attachments go up whole, perhaps over a weak connection. */
const ANSWER_TIMEOUT_MS = 120_000
const SESSION_EXPIRED = 'Session expired. Please log in again.'
const NO_RECIPIENT = 'Recipient email is required'

interface FunctionReply {
  id?: string
  messageId?: string
  error?: string
  message?: string
}

/** Mails whose answer was lost, by what they say: pressed again, "Send" repeats them under the same id. */
const unanswered = new Map<string, string>()

export async function sendEmail(mail: SendEmailRequest): Promise<FunctionReply> {
  // JSON keeps the borders between the parts, so that "ab" with "c" and "a" with "bc" make
  // different keys.
  const content = JSON.stringify([mail.to, mail.subject, mail.text])
  const messageId = unanswered.get(content) ?? crypto.randomUUID()
  // Stored before the request goes out: if that throws, the line that deletes the entry is not
  // reached, and the next send of the same content finds this id.
  unanswered.set(content, messageId)
  const response = await postWithFreshToken('send-email', { messageId, ...mail }, 'Email')
  const reply = await readReply(response)
  // Once an answer has come, even a refusal, the same content sent later counts as a new mail with
  // its own id.
  unanswered.delete(content)
  if (response.ok && reply) return reply
  // `||` also passes over empty strings: an empty `error` with the message "Busy" gives "Busy".
  throw new Error(reply ? reply.error || reply.message || 'Failed to send email' : 'Unknown error')
}

/** Records the invitation and mails its link. */
export async function sendInviteEmail(invitation: InviteEmailRequest): Promise<{ success: true; messageId?: string }> {
  try {
    const response = await postWithFreshToken('send-invite-email', invitation, 'Invite')
    const reply = await readReply(response)
    if (!response.ok || !reply) {
      const unreadable = `Server error: ${response.status} ${response.statusText}`
      throw new Error(reply ? reply.error || reply.message || 'Failed to send invitation email' : unreadable)
    }
    return { success: true, messageId: reply.messageId ?? reply.id }
  } catch (error) {
    logger.error('Error sending invite email:', error)
    // Errors go on unchanged, so the caller can show the function's own reason; the general text
    // is for thrown values of other kinds.
    if (error instanceof Error) throw error
    throw new Error('Failed to send invitation email. Please check your configuration.', { cause: error })
  }
}

/** Sends one shift report, its text in the mail itself. */
export async function sendReportEmail(
  reportText: string | null | undefined,
  guardName: string,
  reportId: string,
  recipient: string,
  reportData?: Partial<ShiftReport>,
): Promise<FunctionReply> {
  const to = recipient.trim()
  // Checked before the agency is fetched, so a blank recipient costs no request.
  if (!to) throw new Error(NO_RECIPIENT)
  const { timezone } = reportData ?? {}
  const text = correctPeriod(reportText ?? '', reportData ?? {}, timezone)
  const correction = describeCorrection(reportData ?? {}, timezone)
  const mail = buildReportMail(text, guardName, reportId, await fetchOwnAgency(), correction)
  return sendEmail({ to, ...mail, reportData })
}

/** Sends one site report as an attached page. */
export async function sendSiteReportEmail(request: SiteReportEmailRequest): Promise<FunctionReply> {
  const to = [request.to].flat().flatMap((address) => address.trim() || [])
  if (to.length === 0) throw new Error(NO_RECIPIENT)
  return sendEmail({ to, ...buildSiteReportMail(request, await fetchOwnAgency()) })
}

/** A token that will not run out on the way. */
export async function getEmailAccessToken(forceRefresh = false): Promise<string> {
  if (!backendClient) throw new Error('The backend client is not initialized')
  if (forceRefresh) return requireNewToken(SESSION_EXPIRED)
  const { data, error } = await backendClient.auth.getSession()
  if (error) logger.error('Failed to get session for email:', error)
  const { access_token: token, expires_at: expiresAtS } = data.session ?? {}
  // No stored token is not yet the end: a renewal is tried first, and the message appears only if
  // that fails too.
  if (!token) return requireNewToken('You must be logged in to send emails')
  // `expires_at` is in seconds, the clock in milliseconds. A session without it is taken as not
  // running out.
  const remainingMs = expiresAtS ? expiresAtS * 1000 - Date.now() : Number.POSITIVE_INFINITY
  if (remainingMs <= 0) return requireNewToken(SESSION_EXPIRED)
  // Close to its end the old token still works, so a failed renewal falls back to it instead of
  // stopping the mail.
  return remainingMs <= REFRESH_BEFORE_EXPIRY_MS ? ((await refreshToken()) ?? token) : token
}

function postWithFreshToken(name: string, body: object, label: 'Email' | 'Invite'): Promise<Response> {
  const readToken = (isRefused: boolean) => {
    if (isRefused) logger.warn(`${label} send returned 401; refreshing session and retrying once`)
    return getEmailAccessToken(isRefused)
  }
  const answer = fetchWithSessionRetry((token) => postToFunction(name, body, token), readToken)
  // The limit covers reading the token, the request and its repeat together. No abort signal is
  // handed on here, so a mail may still arrive after this failure, which is why `sendEmail` keeps
  // its id.
  return withTimeout(answer, ANSWER_TIMEOUT_MS, 'Network request failed: no answer in time')
}

async function requireNewToken(failure: string): Promise<string> {
  const token = await refreshToken()
  if (!token) throw new Error(failure)
  return token
}

/**
 * Every failure becomes undefined, whether thrown or returned without a session, so that the
 * callers decide: `requireNewToken` throws, while `getEmailAccessToken` can keep a token that is
 * still valid.
 */
async function refreshToken(): Promise<string | undefined> {
  try {
    const answer = await backendClient?.auth.refreshSession()
    return answer?.data.session?.access_token
  } catch {
    return undefined
  }
}

/** Null when the reply is not JSON, such as a page of the network in between. */
function readReply(response: Response): Promise<FunctionReply | null> {
  return response.json().catch(() => null)
}
