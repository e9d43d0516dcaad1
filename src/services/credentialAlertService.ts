import { DAY_MS } from '../config/constants'
import { createLogger } from '../config/logger'
import { MOCK_USERS_KEY } from '../config/storageKeys'
import { AdminAlertType, type CredentialExpirations } from '../types/alert'
import type { User } from '../types/user'
import { countDaysUntilExpiry, judgeExpiry, RENEWAL_DAYS } from '../utils/guardCard'
import { readStoredJson } from '../utils/readStoredJson'
import { createStableId } from '../utils/stableId'
import { createAdminAlert } from './adminAlertService'
import { readAnswer } from './backend/backendAnswers'
import { backendClient } from './backendClient'

const logger = createLogger('AlertService')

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

/** Looks for guard cards that have expired or soon will, and alerts the administrators. Never throws. */
export async function checkGuardCardExpirations(
  organizationId: string,
  daysAhead = RENEWAL_DAYS,
): Promise<CredentialExpirations> {
  logger.info('Checking guard card expirations for organization:', organizationId)
  try {
    return await createCredentialExpiryAlerts(
      await readDueCardHolders(organizationId, daysAhead),
      organizationId,
      daysAhead,
    )
  } catch (error) {
    logger.error('Error in credential check:', error)
    return { expiring: 0, expired: 0 }
  }
}

/** One alert a day for the agency, whoever finds it first: the number and the most urgent one. */
export async function createCredentialExpiryAlerts(
  officers: CardHolder[],
  organizationId: string,
  daysAhead: number,
): Promise<CredentialExpirations> {
  const now = Date.now()
  const counts = countCredentialExpirations(officers, daysAhead, now)
  const getExpiration = ({ guardCard }: CardHolder) => guardCard?.expiration ?? 0
  const [mostUrgent] = officers
    .filter(({ guardCard }) => judgeExpiry(guardCard, daysAhead, now))
    .sort((one, other) => getExpiration(one) - getExpiration(other))
  if (!mostUrgent) return counts
  const type = AdminAlertType.CREDENTIAL_EXPIRING
  const { details, metadata } = describeExpiry(mostUrgent.name, getExpiration(mostUrgent), now)
  const total = counts.expired + counts.expiring
  await createAdminAlert({
    id: await createStableId(type, organizationId, new Date(now).toDateString()),
    type,
    organizationId,
    details: total > 1 ? `${total} guard cards have expired or soon will. Most urgent: ${details}` : details,
    metadata: { ...metadata, ...counts },
  })
  logger.info(`Credential check complete: ${counts.expired} expired, ${counts.expiring} expiring`)
  return { ...counts, mostUrgent: details, isUrgent: metadata.severity !== 'medium' }
}

export function countCredentialExpirations(
  officers: Pick<CardHolder, 'guardCard'>[],
  daysAhead = RENEWAL_DAYS,
  now = Date.now(),
): CredentialExpirations {
  const verdicts = officers.map(({ guardCard }) => judgeExpiry(guardCard, daysAhead, now))
  return {
    expiring: verdicts.filter((verdict) => verdict === 'expiring').length,
    expired: verdicts.filter((verdict) => verdict === 'expired').length,
  }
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

/** A few more than are due: how many days a card still has depends on the device's time zone. */
async function readDueCardHolders(organizationId: string, daysAhead: number): Promise<CardHolder[]> {
  if (!backendClient) return readStoredJson<User[]>(MOCK_USERS_KEY, [])
  const latest = new Date(Date.now() + (daysAhead + 2) * DAY_MS).toISOString()
  const members = backendClient
    .from('profiles')
    .select('id, name, organization_id, guard_cards!inner(expiration)')
    .eq('organization_id', organizationId)
    .eq('is_active', true)
    .lt('guard_cards.expiration', latest)
  const rows = await readAnswer<CardHolderRow[]>(members).catch((error) => {
    logger.error('Error fetching guards for card check:', error)
    return []
  })
  return rows.map(({ id, name, guard_cards }) => {
    const [card] = [guard_cards].flat()
    return { id, name: name ?? '', guardCard: { expiration: card?.expiration ? Date.parse(card.expiration) : 0 } }
  })
}
