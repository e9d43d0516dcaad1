import { DAY_MS } from '../config/constants'
import { createLogger } from '../config/logger'
import { MOCK_USERS_KEY } from '../config/storageKeys'
import { AdminAlertType, type CredentialExpirations } from '../types/alert'
import type { User } from '../types/user'
import { countDaysUntilExpiry } from '../utils/guardCard'
import { readStoredJson } from '../utils/readStoredJson'
import { MAX_STORED_ALERTS, readStoredAlerts } from './adminAlertList'
import { createAdminAlert } from './adminAlertService'
import { readAnswer } from './backend/backendAnswers'
import { backendClient } from './backendClient'

const logger = createLogger('AlertService')

const DEFAULT_DAYS_AHEAD = 30
const URGENT_DAYS = 7

/** An officer whose guard card may run out; `expiration` in milliseconds, 0 for none. */
export interface CardHolder {
  id: string
  name: string
  guardCard?: { expiration: number }
}

interface CardHolderRow {
  id: string
  name: string | null
  guard_cards: { expiration: string | null }[] | { expiration: string | null } | null
}

/** Raises an alert for each guard card that has expired or soon will. Never throws. */
export async function checkGuardCardExpirations(
  organizationId: string,
  daysAhead = DEFAULT_DAYS_AHEAD,
): Promise<CredentialExpirations> {
  logger.info('Checking guard card expirations for organization:', organizationId)
  try {
    return await createCredentialExpiryAlerts(await readCardHolders(organizationId), organizationId, daysAhead)
  } catch (error) {
    logger.error('Error in credential check:', error)
    return { expiring: 0, expired: 0 }
  }
}

/** Officers about whom this device has raised such an alert within a day are left out, of the counts as well. */
export async function createCredentialExpiryAlerts(
  officers: CardHolder[],
  organizationId: string,
  daysAhead: number,
): Promise<CredentialExpirations> {
  const now = Date.now()
  const storedAlerts = readStoredAlerts()
  const recentlyAlerted = new Set(
    storedAlerts
      .filter(({ type, timestamp }) => type === AdminAlertType.CREDENTIAL_EXPIRING && now - toTime(timestamp) < DAY_MS)
      .map((alert) => alert.officer_id),
  )
  // The device keeps no more: in a large agency it has forgotten most of those that it raised a minute ago.
  if (storedAlerts.length >= MAX_STORED_ALERTS) {
    for (const id of await readAlertedOfficers(organizationId, now)) recentlyAlerted.add(id)
  }
  const due = officers.filter(({ id, guardCard }) => !recentlyAlerted.has(id) && judgeExpiry(guardCard, daysAhead, now))
  await Promise.all(
    due.map((officer) =>
      createAdminAlert({
        type: AdminAlertType.CREDENTIAL_EXPIRING,
        officerId: officer.id,
        organizationId,
        ...describeExpiry(officer.name, officer.guardCard?.expiration ?? 0, now),
      }),
    ),
  )
  const counts = countCredentialExpirations(due, daysAhead, now)
  logger.info(`Credential check complete: ${counts.expired} expired, ${counts.expiring} expiring`)
  return counts
}

export function countCredentialExpirations(
  officers: Pick<CardHolder, 'guardCard'>[],
  daysAhead = DEFAULT_DAYS_AHEAD,
  now = Date.now(),
): CredentialExpirations {
  const verdicts = officers.map(({ guardCard }) => judgeExpiry(guardCard, daysAhead, now))
  return {
    expiring: verdicts.filter((verdict) => verdict === 'expiring').length,
    expired: verdicts.filter((verdict) => verdict === 'expired').length,
  }
}

/** A licence has expired when its officer may not start a patrol any more, not on its last day. */
export function judgeExpiry(
  card: CardHolder['guardCard'],
  daysAhead = DEFAULT_DAYS_AHEAD,
  now = Date.now(),
): keyof CredentialExpirations | null {
  if (!card?.expiration) return null
  const days = countDaysUntilExpiry(card.expiration, now)
  if (days < 0) return 'expired'
  return days <= daysAhead ? 'expiring' : null
}

function describeExpiry(name: string, expiration: number, now: number) {
  const daysLeft = countDaysUntilExpiry(expiration, now)
  const days = Math.abs(daysLeft)
  const common = { credentialType: 'guard_card', expiration }
  if (daysLeft < 0) {
    return {
      details: `${name}'s guard card has EXPIRED (${days} days ago). Officer cannot start patrol.`,
      metadata: { ...common, daysOverdue: days, severity: 'critical', isExpired: true },
    }
  }
  const severity = days <= URGENT_DAYS ? 'high' : 'medium'
  return {
    details: `${name}'s guard card expires in ${days} days.`,
    metadata: { ...common, daysUntilExpiry: days, severity, isExpired: false },
  }
}

async function readCardHolders(organizationId: string): Promise<CardHolder[]> {
  if (!backendClient) return readStoredJson<User[]>(MOCK_USERS_KEY, [])
  const query = backendClient.from('profiles').select('id, name, organization_id, guard_cards(expiration)')
  const members = query.eq('organization_id', organizationId).eq('is_active', true)
  const rows = await readAnswer<CardHolderRow[]>(members).catch((error) => {
    logger.error('Error fetching guards for card check:', error)
    return []
  })
  return rows.map(({ id, name, guard_cards }) => {
    const [card] = [guard_cards].flat()
    return { id, name: name ?? '', guardCard: { expiration: card?.expiration ? Date.parse(card.expiration) : 0 } }
  })
}

async function readAlertedOfficers(organizationId: string, now: number): Promise<string[]> {
  if (!backendClient) return []
  const alerts = backendClient.from('admin_alerts').select('officer_id').eq('organization_id', organizationId)
  const rows = await readAnswer<{ officer_id: string }[]>(
    alerts.eq('type', AdminAlertType.CREDENTIAL_EXPIRING).gt('timestamp', new Date(now - DAY_MS).toISOString()),
  )
  return rows.map((row) => row.officer_id)
}

function toTime(timestamp: number | string): number {
  return typeof timestamp === 'number' ? timestamp : Date.parse(timestamp)
}
