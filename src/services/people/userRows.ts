import type {
  Certification,
  GuardCard,
  GuardCardType,
  OnboardingStatus,
  TimeLog,
  User,
  UserRole,
  UserSettings,
} from '../../types/user'
import { normalizeGuardCardValidationStatus } from '../../utils/guardCard'
import { toIsoTime, toMilliseconds } from '../../utils/storedTime'

export interface GuardCardRow {
  number: string | null
  type: GuardCardType | null
  expiration: string | null
  front_image_url: string | null
  back_image_url: string | null
  validation_status: string | null
  validation_reason: string | null
  name_on_card: string | null
  expiration_adjusted_by: string | null
  expiration_adjusted_at: string | null
  created_at: string | null
  /** Absent in databases that lack the column. */
  updated_at?: string | null
}

export interface CertificationRow {
  id: string
  title: string
  image_url: string | null
  date_added: string | null
  expiration: string | null
}

export interface ProfileRow {
  id: string
  name: string | null
  email: string | null
  role: UserRole
  avatar_url: string | null
  owner_id: string | null
  organization_id: string | null
  phone: string | null
  emergency_contact_name: string | null
  emergency_contact_phone: string | null
  emergency_contact_relation: string | null
  onboarding_status: OnboardingStatus | null
  settings: UserSettings | null
  is_active: boolean | null
  deactivated_at?: string | null
  is_super_admin: boolean
  updated_at?: string | null
  /** Only where the query embeds them. One card comes as a single row. */
  guard_cards?: GuardCardRow[] | GuardCardRow | null
  certifications?: CertificationRow[] | null
}

export function mapUserRow(row: ProfileRow, timeLogs?: TimeLog[]): User {
  const certifications = row.certifications?.map(mapCertificationRow)
  return {
    id: row.id,
    name: row.name ?? '',
    email: row.email || undefined,
    role: row.role,
    avatar: row.avatar_url || undefined,
    ownerId: row.owner_id || undefined,
    organizationId: row.organization_id || undefined,
    phone: row.phone || undefined,
    emergencyContact: row.emergency_contact_name
      ? {
          name: row.emergency_contact_name,
          phone: row.emergency_contact_phone ?? '',
          relation: row.emergency_contact_relation ?? '',
        }
      : undefined,
    onboardingStatus: row.onboarding_status ?? undefined,
    settings: row.settings ?? undefined,
    timeLogs: timeLogs?.length ? timeLogs : undefined,
    guardCard: mapGuardCardRow(pickLatestGuardCardRow(row.guard_cards)),
    certifications: certifications?.length ? certifications : undefined,
    isActive: row.is_active !== false,
    deactivatedAt: toMilliseconds(row.deactivated_at),
    updatedAt: readStamp(row),
  }
}

/** When the person or the licence changed last, as the database writes it; undefined where the query leaves it out. */
export function readStamp({ updated_at, guard_cards }: Pick<ProfileRow, 'updated_at' | 'guard_cards'>) {
  return updated_at ? [updated_at, pickLatestGuardCardRow(guard_cards)?.updated_at].join(' ') : undefined
}

/** The newest of the cards; takes an embedded single row as well. */
export function pickLatestGuardCardRow(
  rows: GuardCardRow[] | GuardCardRow | null | undefined,
): GuardCardRow | undefined {
  const toTime = (text: string | null | undefined) => Date.parse(text ?? '') || 0
  const getSavedAt = (row: GuardCardRow) => toTime(row.updated_at || row.created_at)
  return [rows ?? []]
    .flat()
    .sort((a, b) => getSavedAt(b) - getSavedAt(a) || toTime(b.expiration) - toTime(a.expiration))[0]
}

export function mapGuardCardRow(row: GuardCardRow | null | undefined): GuardCard | undefined {
  if (!row) return undefined
  return {
    number: row.number ?? '',
    type: row.type || 'UNARMED',
    expiration: toMilliseconds(row.expiration) ?? 0,
    frontImage: row.front_image_url ?? '',
    backImage: row.back_image_url ?? '',
    validationStatus: normalizeGuardCardValidationStatus(row.validation_status),
    validationReason: row.validation_reason || undefined,
    nameOnCard: row.name_on_card || undefined,
    expirationAdjustedBy: row.expiration_adjusted_by || undefined,
    expirationAdjustedAt: toMilliseconds(row.expiration_adjusted_at),
  }
}

export function mapCertificationRow(row: CertificationRow): Certification {
  return {
    id: row.id,
    title: row.title,
    imageUrl: row.image_url ?? '',
    dateAdded: toMilliseconds(row.date_added) ?? 0,
    expiration: toMilliseconds(row.expiration),
  }
}

/** Fields without a value stay out of the update, and so keep what is stored. */
export function toProfileRow(user: User) {
  return {
    // Phones put a blank after a suggested word.
    name: user.name?.trim(),
    email: user.email,
    role: user.role,
    avatar_url: user.avatar,
    phone: user.phone,
    emergency_contact_name: user.emergencyContact?.name,
    emergency_contact_phone: user.emergencyContact?.phone,
    emergency_contact_relation: user.emergencyContact?.relation,
    settings: user.settings,
    onboarding_status: user.onboardingStatus,
  }
}

export function toGuardCardRow(card: GuardCard) {
  return {
    number: card.number,
    type: card.type,
    // A card without a date must not get one: it would read as expired.
    expiration: toIsoTime(card.expiration),
    front_image_url: card.frontImage || null,
    back_image_url: card.backImage || null,
    validation_status: card.validationStatus || null,
    validation_reason: card.validationReason || null,
    name_on_card: card.nameOnCard || null,
    expiration_adjusted_by: card.expirationAdjustedBy || null,
    expiration_adjusted_at: toIsoTime(card.expirationAdjustedAt),
  }
}

export function toCertificationRows(certifications: Certification[] = []) {
  return certifications.map(({ title, imageUrl, dateAdded, expiration }) => ({
    title,
    image_url: imageUrl || null,
    date_added: toIsoTime(dateAdded),
    expiration: toIsoTime(expiration),
  }))
}
