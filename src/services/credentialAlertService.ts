import { DAY_MS } from '../config/constants'
import { createLogger } from '../config/logger'
import { MOCK_USERS_KEY } from '../config/storageKeys'
import { AdminAlertType, type CredentialExpirations } from '../types/alert'
import type { User } from '../types/user'
import { dropRenewed } from '../utils/certificates'
import { countOf } from '../utils/countOf'
import { countDaysUntilExpiry, judgeExpiry, RENEWAL_DAYS } from '../utils/guardCard'
import { readStoredJson } from '../utils/readStoredJson'
import { createStableId } from '../utils/stableId'
import { createAdminAlert } from './adminAlertService'
import { readAnswer } from './backend/backendAnswers'
import { backendClient } from './backendClient'

const logger = createLogger('AlertService')

const URGENT_DAYS = 7
/** Few take an old certificate out of their profile. */
const FORMER_DAYS = 7
const MAX_NAMED = 3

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

type DueCertificates = Pick<CredentialExpirations, 'certificates' | 'isUrgent'>

interface CertificateRow {
  user_id: string
  title: string
  expiration: string
  profiles: { name: string | null }
}

/** Looks for guard cards and certificates that have expired or soon will, and alerts the administrators. Never throws. */
export async function checkGuardCardExpirations(
  organizationId: string,
  daysAhead = RENEWAL_DAYS,
): Promise<CredentialExpirations> {
  logger.info('Checking guard card expirations for organization:', organizationId)
  try {
    const [holders, certificates] = await Promise.all([
      readDueCardHolders(organizationId, daysAhead),
      describeDueCertificates(organizationId, daysAhead),
    ])
    return await createCredentialExpiryAlerts(holders, organizationId, daysAhead, certificates)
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
  others: DueCertificates = {},
): Promise<CredentialExpirations> {
  const now = Date.now()
  const counts = countCredentialExpirations(officers, daysAhead, now)
  const { certificates } = others
  const getExpiration = ({ guardCard }: CardHolder) => guardCard?.expiration ?? 0
  const [mostUrgent, ...laterCards] = officers
    .filter(({ guardCard }) => judgeExpiry(guardCard, daysAhead, now))
    .sort((one, other) => getExpiration(one) - getExpiration(other))
  const type = AdminAlertType.CREDENTIAL_EXPIRING
  const id = await createStableId(type, organizationId, new Date(now).toDateString())
  if (!mostUrgent) {
    const metadata = { credentialType: 'certificate' }
    if (certificates) await createAdminAlert({ id, type, organizationId, details: certificates, metadata })
    return { ...counts, ...others }
  }
  const { details: worst, metadata } = describeExpiry(mostUrgent.name, getExpiration(mostUrgent), now)
  // That one may be on leave for months, while others lose theirs.
  const later = laterCards
    .map((holder) => ({ what: holder.name, days: countDaysUntilExpiry(getExpiration(holder), now) }))
    .sort((one, other) => Math.abs(one.days) - Math.abs(other.days))
  const details = later.length > 0 ? `${worst} Also: ${listDue(later)}.` : worst
  const total = counts.expired + counts.expiring
  const cards = total > 1 ? `${total} guard cards have expired or soon will. Most urgent: ${details}` : details
  await createAdminAlert({
    id,
    type,
    organizationId,
    details: [cards, certificates].filter(Boolean).join(' '),
    metadata: { ...metadata, ...counts },
  })
  logger.info(`Credential check complete: ${counts.expired} expired, ${counts.expiring} expiring`)
  const isUrgent = metadata.severity !== 'medium' || others.isUrgent === true
  return { ...counts, ...others, mostUrgent: details, isUrgent }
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

async function describeDueCertificates(organizationId: string, daysAhead: number): Promise<DueCertificates> {
  if (!backendClient) return {}
  const certificates = backendClient
    .from('certifications')
    .select('user_id, title, expiration, profiles!inner(name)')
    .eq('profiles.organization_id', organizationId)
    .eq('profiles.is_active', true)
    .gte('expiration', new Date(Date.now() - (FORMER_DAYS + 2) * DAY_MS).toISOString())
    .order('expiration')
  const rows = await readAnswer<CertificateRow[]>(certificates).catch((error) => {
    logger.error('Error fetching certificates:', error)
    return []
  })
  const due = dropRenewed(rows)
    .map((row) => ({ ...row, days: countDaysUntilExpiry(Date.parse(row.expiration)) }))
    .filter(({ days }) => days >= -FORMER_DAYS && days <= daysAhead)
    .sort((one, other) => one.days - other.days)
  if (due.length === 0) return {}
  const named = due.map(({ title, days, profiles: { name } }) => ({ what: `${name || 'An officer'}, ${title}`, days }))
  const isUrgent = due.some(({ days }) => days <= URGENT_DAYS)
  return { certificates: `Certificates: ${listDue(named)}.`, isUrgent }
}

function listDue(due: { what: string; days: number }[]): string {
  const named = due.slice(0, MAX_NAMED).map(({ what, days }) => {
    const state = days < 0 ? `expired ${countOf(-days, 'day')} ago` : `expires in ${countOf(days, 'day')}`
    return `${what} (${state})`
  })
  return named.join('; ') + (due.length > named.length ? ` and ${due.length - named.length} more` : '')
}
