import type { User } from '../../types/user'
import { hasGuardCardData, normalizeGuardCardValidationStatus } from '../../utils/guardCard'
import { isSameJson, pickChanges } from '../../utils/pickChanges'
import { computeChanges, logAttributedEvent } from '../auditService'
import { readAnswer } from '../backend/backendAnswers'
import { requireBackendClient } from '../backendClient'
import {
  type CertificationRow,
  type GuardCardRow,
  mapCertificationRow,
  type ProfileRow,
  pickLatestGuardCardRow,
  toCertificationRows,
  toGuardCardRow,
} from './userRows'

const CARD_REPLACED = 'This guard card has been replaced by a new one. Please reload and look at that.'

const DECISIONS: Record<string, string> = { validated: 'approved', rejected: 'rejected' }

type CardPictures = Pick<GuardCardRow, 'front_image_url' | 'back_image_url'>

// Both take the person to save, what is stored, and the records that the caller may have started from. They resolve to
// what is stored afterwards, or to null when there was nothing to write.

export async function saveGuardCard(
  user: User,
  profile: ProfileRow,
  copies: User[],
  actorId: string | undefined,
): Promise<GuardCardRow | null> {
  const { id, name, guardCard } = user
  const { organization_id, guard_cards } = profile
  if (!hasGuardCardData(guardCard)) return null
  const values = toGuardCardRow(guardCard)
  const known = copies.flatMap((copy) => (copy.guardCard ? [toGuardCardRow(copy.guardCard)] : []))
  if (known.some((card) => isSameJson(values, card))) return null
  const stored = pickLatestGuardCardRow(guard_cards)
  const isKnownCard = known.some((card) => hasSamePictures(values, card))
  const judged = isKnownCard ? stored : undefined
  // A verdict on the old card would put it back over the officer's new one.
  if (judged && !hasSamePictures(values, judged)) throw new Error(CARD_REPLACED)
  const changes = judged ? pickChanges(values, known) : values
  if (judged && changes.validation_status) refuseLateDecision(judged, known)
  const row = { user_id: id, ...changes, ...(organization_id && { organization_id }) }
  const cards = requireBackendClient().from('guard_cards')
  // A new card that arrives at this very moment must not get the verdict on the old one.
  const write = judged
    ? cards.update(row).match({ user_id: id, ...(judged.updated_at && { updated_at: judged.updated_at }) })
    : cards.upsert(row, { onConflict: 'user_id' })
  const saved = await readAnswer<GuardCardRow | null>(write.select('*').maybeSingle())
  if (!saved) {
    // Changed since it was read: what is stored now tells whether this change still fits.
    const newest = await readAnswer<GuardCardRow | null>(cards.select('*').eq('user_id', id).maybeSingle())
    if (!newest) throw new Error(CARD_REPLACED)
    return saveGuardCard(user, { ...profile, guard_cards: newest }, copies, actorId)
  }
  logAttributedEvent({
    action: 'guard_card_updated',
    resourceType: 'guard_card',
    resourceId: id,
    resourceName: name,
    organizationId: organization_id,
    actorId,
    changes: computeChanges(stored, saved, ['number', 'type', 'expiration', 'validation_status']),
    metadata: { cardNumber: guardCard.number, cardType: guardCard.type },
  })
  return saved
}

/** Of two administrators who decide about one card, the first one has decided. */
function refuseLateDecision(stored: GuardCardRow, known: { validation_status: string | null }[]): void {
  const status = normalizeGuardCardValidationStatus(stored.validation_status) ?? null
  if (known.some((card) => card.validation_status === status)) return
  const decision = DECISIONS[status ?? ''] ?? 'changed'
  throw new Error(`This guard card has been ${decision} meanwhile. Please look at it again.`)
}

export async function saveCertifications(
  { id, certifications }: User,
  { certifications: stored, name, organization_id }: ProfileRow,
  copies: User[],
  actorId: string | undefined,
): Promise<CertificationRow[] | null> {
  if (!certifications) return null
  const rows = toCertificationRows(certifications)
  const known = copies.map((copy) => toCertificationRows(copy.certifications))
  if (known.some((list) => isSameJson(rows, list))) return null
  const client = requireBackendClient()
  const merged =
    known.length > 0 ? mergeLists(rows, known, toCertificationRows(stored?.map(mapCertificationRow))) : rows
  await readAnswer(client.rpc('replace_certifications', { p_user_id: id, p_certifications: merged }))
  const saved = await readAnswer<CertificationRow[]>(client.from('certifications').select('*').eq('user_id', id))
  logAttributedEvent({
    action: 'user_updated',
    resourceType: 'user',
    resourceId: id,
    resourceName: name ?? undefined,
    organizationId: organization_id,
    actorId,
    changes: computeChanges({ certifications: listCertificates(stored) }, { certifications: listCertificates(saved) }, [
      'certifications',
    ]),
  })
  return saved
}

function listCertificates(rows: ProfileRow['certifications']): string {
  const texts = (rows ?? []).map(({ title, expiration }) =>
    expiration ? `${title} (${expiration.slice(0, 10)})` : title,
  )
  return texts.sort().join(', ')
}

/** The changed list, with what another device has added to the stored one and taken from it since it was known. */
function mergeLists<Row>(changed: Row[], known: Row[][], stored: Row[]): Row[] {
  const isIn = (list: Row[], row: Row) => list.some((other) => isSameJson(row, other))
  const isKnown = (row: Row) => known.every((list) => isIn(list, row))
  return [
    ...changed.filter((row) => isIn(stored, row) || !isKnown(row)),
    ...stored.filter((row) => !isKnown(row) && !isIn(changed, row)),
  ]
}

function hasSamePictures(one: CardPictures, other: CardPictures): boolean {
  return one.front_image_url === other.front_image_url && one.back_image_url === other.back_image_url
}
