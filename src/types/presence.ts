import type { GuardStatus } from './guard'

/** What an officer's device tells of itself while it is online. Times in milliseconds. */
export interface GuardPresence {
  id: string
  userId: string
  name: string
  status: GuardStatus
  siteId?: string
  siteName?: string
  /** Percent; null where the device does not tell. */
  batteryLevel: number | null
  lastLocation?: PresenceLocation
  onlineAt: number
  lastSeenAt: number
}

export interface PresenceLocation {
  lat: number
  lng: number
  /** Time of the fix. */
  timestamp: number
  /** Metres. */
  accuracy: number
}

export interface GuardLocationUpdate extends PresenceLocation {
  userId: string
  batteryLevel?: number | null
}

export type PresenceConnectionStatus = 'disconnected' | 'connecting' | 'connected' | 'error'
