import { createLogger } from '../config/logger'
import { AdminAlertType } from '../types/alert'
import type { SendEmailRequest } from '../types/mail'
import type { UserRole } from '../types/user'
import { buildAlertMail, buildIncidentActionUrl, formatAlertTime } from '../utils/alertMail'
import { splitIntoBatches } from '../utils/batches'
import { readTime } from '../utils/clock'
import { toErrorObject } from '../utils/errors'
import { isAdministrator } from '../utils/roles'
import { isUuid } from '../utils/uuid'
import { isValidEmail } from '../utils/validation'
import { withTimeout } from '../utils/withTimeout'
import { sendAdminAlertPush } from './adminAlertService'
import { ONCE_BY_ID, readAnswer, retryChange, toBackendError } from './backend/backendAnswers'
import { getVerifiedSession } from './backend/deviceSession'
import { postToFunction } from './backend/functionCalls'
import { backendClient, requireBackendClient } from './backendClient'

const logger = createLogger('GeminiService')

export interface AlertOptions {
  /** Without it, and without `guardName`, the officer's profile is asked. */
  organizationId?: string
  guardName?: string
  siteId?: string
  siteName?: string
  incidentId?: string
  severity?: string
  /** Milliseconds or a date text. */
  occurredAt?: number | string
  /** Where the mail's button leads; the incident's page when only its id is given. */
  actionUrl?: string
  actionLabel?: string
  metadata?: Record<string, unknown>
}

const TIMEOUT_MS = 30_000
/** The backend refuses a mail to more people. */
const MAX_RECIPIENTS = 50

/** The alerts that this page has mailed. */
const mailedIds = new Set<string>()

/** Records an alert and mails it to the organisation's administrators. Never throws. */
export async function notifyAdminOfAlert(
  type: AdminAlertType,
  details: string,
  officerId: string,
  options: AlertOptions = {},
): Promise<void> {
  const id = chooseAlertId(options)
  const raise = () => alertAdministrators(type, details, officerId, options, id)
  await retryChange(() => withTimeout(raise(), TIMEOUT_MS, 'No answer before the timeout')).catch((error) =>
    logger.error('Failed to notify admin of alert:', error),
  )
}

/**
 * One try of the same, which the caller repeats: throws when a step has failed, after the others were done all the same.
 * The alert of an incident stays one, however often it is raised.
 */
export async function alertAdministrators(
  type: AdminAlertType,
  details: string,
  officerId: string,
  options: AlertOptions,
  id = chooseAlertId(options),
): Promise<void> {
  logger.warn(`[Admin Alert] ${type}: ${details}`)
  if (!backendClient) return
  const failures: unknown[] = []
  const { access_token: accessToken } = await getVerifiedSession()
  const { organizationId, guardName } = await completeOfficer(officerId, options, failures)
  const { siteId, siteName, incidentId, severity } = options
  const time = formatAlertTime(options.occurredAt)
  const actionUrl = options.actionUrl || buildIncidentActionUrl(incidentId)
  const actionLabel = options.actionLabel || (incidentId ? 'View Incident' : 'Open Dashboard')

  if (organizationId) {
    const known = { siteId, siteName, incidentId, severity, actionUrl, occurredAt: time }
    const row = {
      id,
      type,
      details,
      officer_id: officerId,
      organization_id: organizationId,
      metadata: { ...options.metadata, ...Object.fromEntries(Object.entries(known).filter(([, value]) => value)) },
      read: false,
      timestamp: new Date(readTime()).toISOString(),
    }
    const record = backendClient.from('admin_alerts').upsert(row, ONCE_BY_ID)
    await readOrLog('Failed to save admin alert:', record, failures)
  }
  const pushed = choosePush(type, severity)
  if (organizationId && pushed) void sendAdminAlertPush(organizationId, pushed, details, id)
  const recipients = organizationId ? await readAdminEmails(organizationId, failures) : []
  if (recipients.length > 0 && !mailedIds.has(id)) {
    const action = actionUrl ? { label: actionLabel, url: actionUrl } : undefined
    const mail = buildAlertMail({ type, details, guardName, siteName, severity, incidentId, time, action })
    splitIntoBatches(recipients, MAX_RECIPIENTS).forEach((to, batch) => {
      void postMail(id, { messageId: `${id}:${batch}`, to, ...mail }, accessToken)
    })
  } else if (recipients.length === 0) {
    logger.warn('No admin emails found for organization - alert not emailed')
  }
  if (failures.length > 0) throw failures[0]
}

interface AdminRow {
  email: string | null
  role: UserRole
  is_super_admin: boolean
  settings: { emailNotifications?: boolean } | null
}

/** What phones ring for beside the mail. A critical incident raises an emergency of its own. */
function choosePush(type: string, severity?: string): string | null {
  if (type === AdminAlertType.HEARTBEAT_FAILURE || type === AdminAlertType.MISSED_SCAN) return type
  return severity === 'HIGH' ? 'HIGH_INCIDENT' : null
}

function chooseAlertId({ incidentId }: AlertOptions): string {
  return isUuid(incidentId) ? incidentId : crypto.randomUUID()
}

async function completeOfficer(officerId: string, { organizationId, guardName }: AlertOptions, failures: unknown[]) {
  if (organizationId && guardName) return { organizationId, guardName }
  const profile = await readOrLog<{ organization_id: string | null; name: string | null }>(
    'Failed to get user profile for alert:',
    requireBackendClient().from('profiles').select('organization_id, name').eq('id', officerId).retry(false).single(),
    failures,
  )
  return {
    organizationId: organizationId || profile?.organization_id,
    guardName: guardName || profile?.name || 'Unknown Officer',
  }
}

async function readAdminEmails(organizationId: string, failures: unknown[]): Promise<string[]> {
  const members = await readOrLog<AdminRow[]>(
    'Failed to fetch admins for notification:',
    requireBackendClient()
      .from('profiles')
      .select('email, role, is_super_admin, settings')
      .eq('organization_id', organizationId)
      // Whoever was removed must hear no more of the agency's incidents.
      .eq('is_active', true)
      .retry(false),
    failures,
  )
  return (members ?? []).flatMap(({ email, role, is_super_admin, settings }) => {
    const isAdmin = isAdministrator({ role }) || is_super_admin
    // A mail with one wrong address is refused for all.
    return isValidEmail(email) && isAdmin && settings?.emailNotifications !== false ? [String(email).trim()] : []
  })
}

async function postMail(id: string, mail: SendEmailRequest & { to: string[] }, accessToken: string): Promise<void> {
  mailedIds.add(id)
  try {
    await retryChange(async () => {
      const { ok, status } = await postToFunction('send-email', mail, accessToken)
      if (!ok) throw toBackendError({ message: 'The email was refused' }, status)
    })
    logger.info(`Alert email sent to ${mail.to.length} admin(s)`)
  } catch (error) {
    mailedIds.delete(id)
    logger.error('Failed to send alert email:', toErrorObject(error).status ?? error)
  }
}

async function readOrLog<Result>(
  text: string,
  request: Parameters<typeof readAnswer>[0],
  failures: unknown[],
): Promise<Result | null> {
  try {
    return await readAnswer<Result>(request)
  } catch (error) {
    logger.error(text, error)
    failures.push(error)
    return null
  }
}
