export const UserRole = { GUARD: 'GUARD', ADMIN: 'ADMIN', SUPER_ADMIN: 'SUPER_ADMIN' } as const
export type UserRole = (typeof UserRole)[keyof typeof UserRole]

export const GuardCardValidationStatus = {
  PENDING: 'pending',
  SCANNING: 'scanning',
  VALIDATED: 'validated',
  REJECTED: 'rejected',
  PENDING_REVIEW: 'pending_review',
} as const
export type GuardCardValidationStatus = (typeof GuardCardValidationStatus)[keyof typeof GuardCardValidationStatus]

export type GuardCardType = 'UNARMED' | 'ARMED'

export const TimeLogStatus = { PENDING: 'PENDING', APPROVED: 'APPROVED', ADJUSTED: 'ADJUSTED' } as const
export type TimeLogStatus = (typeof TimeLogStatus)[keyof typeof TimeLogStatus]

export interface EmergencyContact {
  name: string
  phone: string
  relation: string
}

/** Times in milliseconds; `expiration` is 0 when the card has none. */
export interface GuardCard {
  number: string
  type: GuardCardType
  expiration: number
  frontImage: string
  backImage: string
  validationStatus?: GuardCardValidationStatus
  validationReason?: string
  nameOnCard?: string
  expirationAdjustedBy?: string
  expirationAdjustedAt?: number
}

export interface Certification {
  id: string
  title: string
  imageUrl: string
  dateAdded: number
  expiration?: number
}

/** One worked stretch of an officer's timesheet; times in milliseconds. */
export interface TimeLog {
  id: string
  /** Noon, local time of the device, of the site's calendar day on which the stretch began. */
  date: number
  startTime: number
  endTime: number
  /** That of the site, where it is known. */
  timeZone?: string
  status: TimeLogStatus
  /** Of pending hours, what was approved before a late phone added more. */
  approvedMs?: number
  metadata?: Record<string, unknown>
}

export interface TimeLogPage {
  logs: TimeLog[]
  total: number
  hasMore: boolean
}

/** Preferences, stored whole; keys unknown here survive a save. */
export interface UserSettings {
  emailNotifications?: boolean
  pushNotifications?: boolean
  dataRetention?: boolean
  audioVolume?: number
  audioMuted?: boolean
  hapticsEnabled?: boolean
  dataSaverMode?: boolean
  [key: string]: unknown
}

export interface OnboardingStatus {
  admin?: boolean
  guard?: boolean
  guardWelcomeSeen?: boolean
  [key: string]: unknown
}

/**
 * Saves a person and resolves to what is stored then. Only what differs from `original` is written, the record that a form
 * began with: the rest may have been changed by others meanwhile.
 */
export type UpdateUser = (user: User, original: User) => Promise<User>

export interface User {
  id: string
  name: string
  email?: string
  role: UserRole
  avatar?: string
  ownerId?: string
  organizationId?: string
  phone?: string
  emergencyContact?: EmergencyContact
  onboardingStatus?: OnboardingStatus
  settings?: UserSettings
  /** Recent entries, newest first. */
  timeLogs?: TimeLog[]
  guardCard?: GuardCard
  certifications?: Certification[]
  /** False for a person whom an administrator has deactivated. */
  isActive?: boolean
  /** Milliseconds. */
  deactivatedAt?: number
  /** Nobody removed them: they work for another agency, or have deleted their account. */
  hasLeft?: boolean
  /** Tells a listed person from one who has changed since. */
  updatedAt?: string
  /** Filled by the auth provider alone. */
  isSuperAdmin?: boolean
  /** One of the people of an app without a backend, who need no licence to patrol. */
  is_demo?: boolean
}
