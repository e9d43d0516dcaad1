import { HOUR_MS } from '../config/constants'
import { createLogger } from '../config/logger'
import { AdminAlertType, type NewAdminAlert } from '../types/alert'
import type { ServiceResult } from '../types/result'
import { formatAlertTime } from '../utils/alertMail'
import { readTime } from '../utils/clock'
import { formatDistance } from '../utils/distance'
import { getErrorMessage, isAuthError } from '../utils/errors'
import { isNetworkError, isPassingFailure } from '../utils/networkErrors'
import { formatClockName } from '../utils/reports/reportDateTime'
import { isUuid } from '../utils/uuid'
import { wait } from '../utils/wait'
import { buildIncidentActionUrl } from '../utils/webAppUrl'
import { storeAlert } from './alerts/adminAlertList'
import { answerSoon, readAnswer, retryChange } from './backend/backendAnswers'
import { invokeFunction } from './backend/functionCalls'
import { backendClient, requireBackendClient } from './backendClient'

const logger = createLogger('AlertService')

/** A call for help is stored, but the agency has nobody who could be told of it. */
export const UNHEARD_CALL_EVENT = 'tq_unheard_call'
const MAX_MISMATCH_ACCURACY_M = 50
const RETRY_DELAY_MS = 60_000

export interface AlertOptions {
  organizationId?: string
  siteId?: string
  siteName?: string
  incidentId?: string
  severity?: string
  /** Milliseconds. */
  occurredAt?: number
  metadata?: Record<string, unknown>
}

export interface LocationMismatch {
  guardId: string
  guardName: string
  siteName: string
  siteId: string
  distanceMeters: number
  guardLocation: { lat: number; lng: number }
  siteLocation: { lat: number; lng: number }
  organizationId?: string
  /** Metres. */
  gpsAccuracy?: number
}

/**
 * Raises an alert for the organisation's administrators. The backend stores it and goes on telling them, by mail and push
 * as well, whatever becomes of this device. Never throws.
 */
export async function createAdminAlert(alert: NewAdminAlert): Promise<ServiceResult> {
  const { id = crypto.randomUUID(), type, details, officerId, organizationId, metadata } = alert
  logger.info('Creating admin alert:', type, officerId, details)
  try {
    if (backendClient) await retryChange(() => answerSoon(raiseAlert({ ...alert, id })))
    else {
      const now = new Date()
      storeAlert({
        id: `alert-${now.getTime()}`,
        type,
        details,
        officer_id: officerId ?? '',
        organization_id: organizationId,
        metadata,
        read: false,
        timestamp: now.toISOString(),
        created_at: now.toISOString(),
      })
    }
    return { success: true }
  } catch (error) {
    logger.error('Failed to create admin alert:', error)
    const text = getErrorMessage(error, 'Unknown error')
    return { success: false, error: text, authError: isAuthError(error), cause: error }
  }
}

/** One try of the same, for whoever repeats it: under the same id, the administrators hear of it once. */
export async function raiseAlert({ occurredAt = readTime(), ...alert }: NewAdminAlert & { id: string }): Promise<void> {
  const body = {
    ...alert,
    occurredAt: new Date(occurredAt).toISOString(),
    // Mails show the time as the officer knows it; the office's clocks may be others.
    metadata: { ...alert.metadata, occurredAt: `${formatAlertTime(occurredAt)} ${formatClockName(occurredAt)}` },
  }
  const answer = await invokeFunction<{ isUnheard?: boolean } | null>('raise-alert', body)
  if (answer?.isUnheard) window.dispatchEvent(new Event(UNHEARD_CALL_EVENT))
}

export interface OwnCall {
  /** Since when (ms) it is at the office, and nobody has answered that one or a later one. */
  openSince: number | null
  /** The newest one that has an answer, by the id of its incident. */
  answered: { id: string; by: string } | null
}

/** What has become of somebody's calls for help of the last hours. */
export async function findOwnCall(officerId: string): Promise<OwnCall> {
  const since = new Date(readTime() - 2 * HOUR_MS).toISOString()
  const calls = requireBackendClient().from('admin_alerts').select('id, answered_at, answered_by_name, timestamp')
  const recent = calls.match({ officer_id: officerId, type: AdminAlertType.EMERGENCY }).gt('timestamp', since)
  const newestFirst = await readAnswer<
    { id: string; answered_at: string | null; answered_by_name: string | null; timestamp: string }[]
  >(recent.order('timestamp', { ascending: false }))
  const index = newestFirst.findIndex((call) => call.answered_at !== null)
  const answered = newestFirst[index]
  const oldest = (answered ? newestFirst.slice(0, index) : newestFirst).at(-1)
  return {
    openSince: oldest ? Date.parse(oldest.timestamp) : null,
    answered: answered ? { id: answered.id, by: answered.answered_by_name ?? 'Your office' } : null,
  }
}

/** Raises an alert however long a dead spot lasts, unless it turns out to be untrue. Nobody waits for it. */
export async function raiseAlertSurely(
  alert: NewAdminAlert,
  isUntrue: () => Promise<boolean> = async () => false,
): Promise<void> {
  const { id = crypto.randomUUID(), occurredAt = readTime() } = alert
  while (true) {
    try {
      if (await isUntrue()) return
      const { success, cause } = await createAdminAlert({ ...alert, id, occurredAt })
      if (success || (navigator.onLine && !isPassingFailure(cause))) return
    } catch (error) {
      // Nobody is accused unasked.
      if (navigator.onLine && !isNetworkError(error) && !isPassingFailure(error)) return
    }
    await wait(RETRY_DELAY_MS)
  }
}

/** Tells the administrators of something that an officer's phone has noticed. Never throws. */
export async function notifyAdminOfAlert(
  type: AdminAlertType,
  details: string,
  officerId: string,
  options: AlertOptions = {},
): Promise<void> {
  logger.warn(`[Admin Alert] ${type}: ${details}`)
  const { organizationId, siteId, siteName, incidentId, severity, occurredAt } = options
  const known = { siteId, siteName, incidentId, severity, actionUrl: buildIncidentActionUrl(incidentId) }
  const metadata = { ...options.metadata, ...Object.fromEntries(Object.entries(known).filter(([, value]) => value)) }
  const id = isUuid(incidentId) ? incidentId : undefined
  await createAdminAlert({ id, type, details, officerId, organizationId, occurredAt, metadata })
}

/** Tells the administrators that a patrol began away from its site, unless the position itself is doubtful. */
export async function createLocationMismatchAlert(mismatch: LocationMismatch): Promise<ServiceResult> {
  const { guardId, guardName, organizationId, ...place } = mismatch
  if (place.gpsAccuracy && place.gpsAccuracy > MAX_MISMATCH_ACCURACY_M) {
    logger.warn('Skipping location mismatch alert due to poor GPS accuracy:', place.gpsAccuracy)
    return { success: false, error: 'Low GPS accuracy' }
  }
  return createAdminAlert({
    type: AdminAlertType.LOCATION_MISMATCH,
    details: describeLocationMismatch(mismatch),
    officerId: guardId,
    organizationId,
    metadata: { ...place, timestamp: readTime() },
  })
}

export function describeLocationMismatch({ guardName, siteName, distanceMeters }: LocationMismatch): string {
  return `${guardName} started patrol at "${siteName}" but GPS shows they are ${formatDistance(distanceMeters)} away. Site location may need to be updated, or guard may not be at the correct location.`
}

/** Tells all other administrators of the organisation. Never throws. */
export async function sendAdminAlertPush(organizationId: string, type: AdminAlertType, details: string): Promise<void> {
  await createAdminAlert({ type, details, organizationId })
}
