import type { UserRole } from './user'

export type DeviceType = 'tablet' | 'mobile' | 'desktop' | 'unknown'

/** What a browser says about itself. */
export interface DeviceDescription {
  deviceType: DeviceType
  browser: string
  os: string
}

/** One sign-in on one device; times in milliseconds. */
export interface UserSession extends DeviceDescription {
  id: string
  userId: string
  organizationId: string
  ipAddress?: string
  locationCity?: string
  locationCountry?: string
  isActive: boolean
  lastActiveAt: number
  createdAt: number
  expiresAt?: number
  forceLogoutAt?: number
  forceLogoutBy?: string
  forceLogoutReason?: string
}

/** An organisation's rules for sign-ins. */
export interface SessionSettings {
  sessionTimeoutMinutes: number
  idleTimeoutMinutes: number
  maxSessionsPerUser: number
  requireLogoutOnClose: boolean
}

export interface SessionStats {
  totalActive: number
  byDevice: Record<string, number>
  /** Heard of in the last 15 minutes. */
  recentlyActive: number
}

export interface OrganizationSessionPage {
  sessions: UserSession[]
  /** The people of these sessions by user id. */
  userInfo: Map<string, { name: string; email: string; role: UserRole }>
  total: number
  page: number
  pageSize: number
}
