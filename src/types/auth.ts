import type { User } from './user'

/** Which form the sign-in screen shows. */
export type AuthView = 'LOGIN' | 'SIGNUP'

/** Why a link from a mail opened no session: it is too old or was used, or another browser had asked for it. */
export type LinkFailure = 'expired' | 'elsewhere'

export interface SignUpRequest {
  email: string
  password: string
  confirmPassword: string
  fullName: string
  agencyName: string
  /** Token of the page address, when the sign-up answers an invitation. */
  inviteToken?: string
  role?: string
  ownerId?: string
  organizationId?: string
  isInvite?: boolean
}

export interface AuthContextValue {
  currentUser: User | null
  isAuthenticated: boolean
  isLoading: boolean
  error: string | null
  authView: AuthView
  setAuthView: (view: AuthView) => void
  /** `users` are the people that can sign in without a backend. */
  login: (email: string, password: string, users?: User[]) => Promise<void>
  signUp: (request: SignUpRequest) => Promise<void>
  logout: () => Promise<void>
  googleLogin: (agencyName?: string, users?: User[], returnPath?: string) => Promise<void>
  dbConnected: boolean
  setError: (error: string | null) => void
  /** Replaces the signed-in person's record; a record of anybody else changes nothing. */
  updateCurrentUser: (user: User) => void
  /** Reads the signed-in person's recent hours into their record. Fails when they can't be had soon. */
  reloadTimeLogs: () => Promise<void>
  organizationName: string | null
  setOrganizationName: (name: string | null) => void
  authWarning: string | null
  isProfileHydrating: boolean
  passwordRecoveryPending: boolean
  /** The page was opened by a link that may still bring somebody in, or ask for a new password. */
  isFollowingLink: boolean
  linkFailure: LinkFailure | null
  /** The backend has said that the person belongs to no organisation, and is no operator. */
  needsOrganization: boolean
  clearPasswordRecovery: () => void
}
