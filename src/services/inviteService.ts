import { DAY_MS } from '../config/constants'
import { createLogger } from '../config/logger'
import {
  type ClearInvitationsResult,
  type ExistingInviteAcceptResult,
  type Invitation,
  InvitationStatus,
  type InviteValidationResult,
  type ResendInvitationResult,
} from '../types/invitation'
import { UserRole } from '../types/user'
import { readFailureMessage } from '../utils/describeFailure'
import { findFailureKind } from '../utils/failureKind'
import { limitWait } from '../utils/limitWait'
import { isAnswerMissing } from '../utils/networkErrors'
import { withTimeout } from '../utils/withTimeout'
import { expectChange, readAnswer } from './backend/backendAnswers'
import { readDeviceSession } from './backend/deviceSession'
import { invokeFunction, postToFunction } from './backend/functionCalls'
import { fetchWithSessionRetry } from './backend/functionSession'
import { BACKEND_ANON_KEY, backendClient } from './backendClient'

const logger = createLogger('InviteService')

const ANSWER_TIMEOUT_MS = 10_000
/** The server waits for the mail service. */
const SENDING_TIMEOUT_MS = 30_000
const INVITATION_DAYS = 7
const HISTORY_DAYS = 8
const MAX_PENDING = 5000
const MAX_HISTORY = 50
const VALIDATION_KEY_PREFIX = 'tq_invite_validation:'

const INVALID_TOKEN = 'Invalid invitation token'
/** Verdicts that no later question changes. */
const FINAL_ERRORS = [
  INVALID_TOKEN,
  'This invitation has already been used',
  'This invitation has been revoked',
  'This invitation has expired',
]

const PENDING_COLUMNS =
  'id, email, name, role, organization_id, owner_id, inviter_name, expires_at, status, created_at, last_resent_at, resent_count, token'

interface InvitationRow {
  id: string
  email: string
  name: string
  role: UserRole
  organization_id: string
  owner_id: string | null
  inviter_name: string | null
  expires_at: string
  status: InvitationStatus
  created_at: string
  last_resent_at: string | null
  resent_count: number | null
  token: string
  accepted_at?: string | null
}

const verdicts = new Map<string, InviteValidationResult>()
const validationsInFlight = new Map<string, Promise<InviteValidationResult>>()

// None of these operations rejects: a failure comes back in the result.

/** Asks what a link's token is worth, once for all who ask at the same time; final verdicts are remembered. */
export async function validateInvite(token: string): Promise<InviteValidationResult> {
  const trimmed = token.trim()
  if (!backendClient) return { valid: true, invitation: createMockInvitation() }
  if (!trimmed) return { valid: false, error: INVALID_TOKEN }
  const known = verdicts.get(trimmed) ?? readStoredVerdict(trimmed)
  if (known) return known
  const running = validationsInFlight.get(trimmed)
  if (running) return running
  const validation = requestValidation(trimmed).finally(() => validationsInFlight.delete(trimmed))
  validationsInFlight.set(trimmed, validation)
  return validation
}

/** Lets the signed-in person join the organisation that invited them. */
export function acceptExistingUserInvite(token: string, userId: string): Promise<ExistingInviteAcceptResult> {
  return requestAcceptance(token, userId, 'accept-existing')
}

/** Brings an account that was just opened, and is signed in, into the organisation that invited it. */
export async function acceptInvitation(token: string, userId: string): Promise<ExistingInviteAcceptResult> {
  const answer = await backendClient?.rpc('accept_invitation', { p_token: token, p_user_id: userId })
  forgetVerdict(token)
  if (answer && !answer.error) return { accepted: true }
  logger.warn('The invitation was not accepted at once:', answer?.error)
  return requestAcceptance(token, userId, 'accept')
}

async function requestAcceptance(token: string, userId: string, action: string): Promise<ExistingInviteAcceptResult> {
  if (!backendClient) return { accepted: false, error: 'Not configured' }
  forgetVerdict(token)
  try {
    const body = { token, action, userId }
    const request = invokeFunction<Omit<ExistingInviteAcceptResult, 'accepted'>>('validate-invite', body)
    const answer = await limitWait(request, 'You may have joined already. Press the button again to be sure.')
    return { ...answer, accepted: true }
  } catch (error) {
    logger.error('Failed to accept invitation:', error)
    return { accepted: false, error: readFailureMessage(error, 'Failed to accept invitation. Please try again.') }
  }
}

export async function getPendingInvitations(organizationId: string): Promise<Invitation[]> {
  if (!backendClient) return []
  const query = backendClient
    .from('invitations')
    .select(PENDING_COLUMNS)
    .eq('organization_id', organizationId)
    .eq('status', InvitationStatus.PENDING)
    .gt('expires_at', new Date().toISOString())
    .order('created_at', { ascending: false })
    .limit(MAX_PENDING)
  try {
    const rows = await readAnswer<InvitationRow[]>(query)
    return rows.map((row) => ({ ...toInvitation(row), token: row.token }))
  } catch (error) {
    logger.error('Error fetching pending invitations:', error)
    return []
  }
}

/** What became of the invitations of the last days; lapsed ones count from the day on which they lapsed. */
export async function getInvitationHistory(organizationId: string): Promise<Invitation[]> {
  if (!backendClient) return []
  const now = new Date().toISOString()
  const since = new Date(Date.now() - HISTORY_DAYS * DAY_MS).toISOString()
  const query = backendClient
    .from('invitations')
    .select('*')
    .eq('organization_id', organizationId)
    // The backend marks lapsed invitations as expired only some minutes later.
    .or(
      `and(status.in.(accepted,revoked),created_at.gte.${since}),and(status.in.(pending,expired),expires_at.gte.${since},expires_at.lte.${now})`,
    )
    .order('created_at', { ascending: false })
    .limit(MAX_HISTORY)
  try {
    const rows = await readAnswer<InvitationRow[]>(query)
    return rows.map((row) => ({
      ...toInvitation(row),
      status: row.status === InvitationStatus.PENDING ? InvitationStatus.EXPIRED : row.status,
      acceptedAt: row.accepted_at ?? undefined,
    }))
  } catch (error) {
    logger.error('Error fetching invitation history:', error)
    return []
  }
}

/** Mails the invitation again and gives it a new term. */
export async function resendInvitation(invitationId: string): Promise<ResendInvitationResult> {
  if (!backendClient) return { success: true, newExpiresAt: findNewExpiry() }
  try {
    return await withTimeout(requestResend(invitationId), SENDING_TIMEOUT_MS)
  } catch (error) {
    logger.error('Failed to resend invitation:', error)
    const isSignedOut = findFailureKind(error) === 'signedOut'
    const advice = isSignedOut
      ? 'Session expired. Please refresh the page and try again.'
      : 'Failed to resend invitation. Please try again.'
    return { success: false, error: advice }
  }
}

async function requestResend(invitationId: string): Promise<ResendInvitationResult> {
  const fail = (error: string) => ({ success: false, error })
  if (!(await readDeviceSession())) {
    return fail('You must be logged in to resend invitations. Please refresh and try again.')
  }
  const response = await fetchWithSessionRetry((token) =>
    postToFunction('resend-invite-email', { invitationId }, token),
  )
  const answer = await response.json()
  if (!response.ok) return fail(answer.error || 'Failed to resend invitation')
  return { success: true, newExpiresAt: answer.newExpiresAt }
}

/** False as well when it is too late: somebody may have joined by the invitation. */
export async function revokeInvitation(invitationId: string): Promise<boolean> {
  if (!backendClient) return true
  const revocation = backendClient
    .from('invitations')
    .update({ status: InvitationStatus.REVOKED }, { count: 'exact' })
    .eq('id', invitationId)
    // One that is revoked already counts, since the answer to that may have been lost.
    .in('status', [InvitationStatus.PENDING, InvitationStatus.REVOKED])
  try {
    await expectChange(revocation)
    return true
  } catch (error) {
    logger.error('Error revoking invitation:', error)
    return false
  }
}

export async function clearInvitations(
  organizationId: string,
  statuses: InvitationStatus[] = Object.values(InvitationStatus),
): Promise<ClearInvitationsResult> {
  if (!organizationId) return { success: false, deletedCount: 0, error: 'Organization ID is required' }
  if (statuses.length === 0 || !backendClient) return { success: true, deletedCount: 0 }
  const deletion = backendClient.from('invitations').delete().eq('organization_id', organizationId)
  try {
    const deleted = await readAnswer<unknown[]>(deletion.in('status', statuses).select('id'))
    return { success: true, deletedCount: deleted.length }
  } catch (error) {
    logger.error('Failed to clear invitations:', error)
    const reason = isAnswerMissing(error)
      ? 'Failed to clear invitations. Please try again.'
      : readFailureMessage(error, 'Failed to clear invitations')
    return { success: false, deletedCount: 0, error: reason }
  }
}

async function requestValidation(token: string): Promise<InviteValidationResult> {
  try {
    // Nobody is signed in yet: the public key stands in for a person's token.
    const request = postToFunction('validate-invite', { token }, BACKEND_ANON_KEY)
    const response = await withTimeout(request, ANSWER_TIMEOUT_MS)
    const answer = await response.json()
    if (response.status === 429) {
      return { valid: false, isUnknown: true, error: 'Too many requests. Please wait a moment and try again.' }
    }
    if (!response.ok) {
      return { valid: false, isUnknown: true, error: answer.error || 'Failed to validate invitation' }
    }
    const verdict: InviteValidationResult = answer
    // A valid one may expire or be revoked while its page lies open.
    if (FINAL_ERRORS.includes(verdict.error ?? '')) rememberVerdict(token, verdict)
    return verdict
  } catch (error) {
    logger.error('Failed to validate invitation:', error)
    return { valid: false, isUnknown: true, error: 'Failed to validate invitation. Please try again.' }
  }
}

function rememberVerdict(token: string, verdict: InviteValidationResult): void {
  verdicts.set(token, verdict)
  try {
    sessionStorage.setItem(VALIDATION_KEY_PREFIX + token, JSON.stringify(verdict))
  } catch (error) {
    logger.warn('The invitation will be checked again after a reload', error)
  }
}

/** After an answer to the invitation, what was known of it before misleads. */
function forgetVerdict(token: string): void {
  verdicts.delete(token.trim())
  sessionStorage.removeItem(VALIDATION_KEY_PREFIX + token.trim())
}

function readStoredVerdict(token: string): InviteValidationResult | null {
  try {
    const verdict = JSON.parse(sessionStorage.getItem(VALIDATION_KEY_PREFIX + token) ?? 'null')
    if (verdict?.valid !== false) return null
    verdicts.set(token, verdict)
    return verdict
  } catch {
    return null
  }
}

function toInvitation(row: InvitationRow): Invitation {
  return {
    id: row.id,
    email: row.email,
    name: row.name,
    role: row.role,
    organizationId: row.organization_id,
    ownerId: row.owner_id ?? '',
    inviterName: row.inviter_name ?? '',
    expiresAt: row.expires_at,
    status: row.status,
    createdAt: row.created_at,
    lastResentAt: row.last_resent_at ?? undefined,
    resentCount: row.resent_count ?? 0,
  }
}

function createMockInvitation(): NonNullable<InviteValidationResult['invitation']> {
  return {
    id: 'mock-invite-id',
    email: 'invited@example.com',
    name: 'Mock User',
    role: UserRole.GUARD,
    organizationId: 'mock-org-id',
    ownerId: 'mock-owner-id',
    inviterName: 'Mock Admin',
    expiresAt: findNewExpiry(),
  }
}

function findNewExpiry(): string {
  return new Date(Date.now() + INVITATION_DAYS * DAY_MS).toISOString()
}
