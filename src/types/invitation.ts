import type { UserRole } from './user'

export const InvitationStatus = {
  PENDING: 'pending',
  ACCEPTED: 'accepted',
  EXPIRED: 'expired',
  REVOKED: 'revoked',
} as const
export type InvitationStatus = (typeof InvitationStatus)[keyof typeof InvitationStatus]

/** What the invited person may know before signing in. Times are ISO texts, here and below. */
export interface InvitationDetails {
  id: string
  email: string
  name: string
  role: UserRole
  organizationId: string
  /** For whoever is invited. */
  organizationName?: string
  ownerId: string
  inviterName: string
  expiresAt: string
}

/** An invitation as the administrators see it. */
export interface Invitation extends InvitationDetails {
  status: InvitationStatus
  createdAt: string
  lastResentAt?: string
  resentCount: number
  /** In the list of pending invitations only. */
  token?: string
  /** In the history only. */
  acceptedAt?: string
}

export interface InviteValidationResult {
  valid: boolean
  /** Present when valid. */
  invitation?: InvitationDetails
  error?: string
  /** The backend gave no verdict: the invitation may be good. */
  isUnknown?: boolean
}

export interface ExistingInviteAcceptResult {
  accepted: boolean
  organization_id?: string
  role?: UserRole
  error?: string
}

export interface ResendInvitationResult {
  success: boolean
  newExpiresAt?: string
  error?: string
}

export interface ClearInvitationsResult {
  success: boolean
  deletedCount: number
  error?: string
}
