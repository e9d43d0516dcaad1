import type { GeoPoint, PathPoint } from './site'

export const OfflineActionType = {
  SCAN: 'SCAN',
  INCIDENT: 'INCIDENT',
  CHAT: 'CHAT',
  OBSERVATION: 'OBSERVATION',
  STATUS_UPDATE: 'STATUS_UPDATE',
  SPEED_ANOMALY: 'SPEED_ANOMALY',
  GEOFENCE_EVENT: 'GEOFENCE_EVENT',
  LOCATION_PING: 'LOCATION_PING',
  PATH_POINTS: 'PATH_POINTS',
} as const
export type OfflineActionType = (typeof OfflineActionType)[keyof typeof OfflineActionType]

export type ActionPriority = 'high' | 'normal' | 'low'

/**
 * The metadata of the timeline entry that an action stands for. Where the entry exists on the device already,
 * these keys say what it was, so that the replay writes that very entry.
 */
export interface EntryMetadata {
  originalLogId?: string
  originalType?: string
  originalAudience?: string
  originalContent?: string
  /** Milliseconds. */
  originalTimestamp?: number
  /** Of which patrol the entry is. */
  shiftId?: string
  /** What the officer did to the entry since; the backend may have the older state already. */
  correction?: 'edited' | 'deleted'
  [key: string]: unknown
}

export interface EntryPayload {
  userId: string
  siteId: string | null
  content: string
  location: GeoPoint | null
  metadata?: EntryMetadata
}

interface ScanPayload extends Omit<EntryPayload, 'content'> {
  checkpointId: string
  checkpointName: string
}

export interface StatusPayload {
  userId: string
  location: GeoPoint | null
  /** Percent. */
  batteryLevel?: number | null
}

/** Times in milliseconds. */
export interface SpeedAnomalyMetadata {
  organizationId: string | null
  fromLocationLat: number
  fromLocationLng: number
  toLocationLat: number
  toLocationLng: number
  distanceMeters: number
  timeSeconds: number
  speedMps: number
  speedKmh: number
  anomalyType: string
  timestamp: number
}

export type GeofenceEventType = 'ARRIVAL' | 'DEPARTURE' | 'OFF_SITE_ALERT' | 'RETURN'

export interface GeofenceEventMetadata {
  organizationId: string | null
  siteId: string | null
  eventType: GeofenceEventType
  locationLat: number
  locationLng: number
  accuracy?: number
  distanceFromSite: number | null
  /** When it happened (ms); without it, the time of queueing counts. */
  timestamp?: number
}

export interface OfflinePayloads {
  SCAN: ScanPayload
  INCIDENT: EntryPayload
  CHAT: EntryPayload
  OBSERVATION: EntryPayload
  STATUS_UPDATE: StatusPayload
  SPEED_ANOMALY: { userId: string; metadata: SpeedAnomalyMetadata }
  GEOFENCE_EVENT: { userId: string; metadata: GeofenceEventMetadata }
  LOCATION_PING: StatusPayload
  /** Oldest point first. */
  PATH_POINTS: { userId: string; locations: PathPoint[] }
}

/** Something an officer did that has not reached the backend. */
export interface QueuedActionOf<Type extends OfflineActionType> {
  id: string
  type: Type
  payload: OfflinePayloads[Type]
  /** Of the agency for which the person worked then. */
  organizationId?: string
  /** Milliseconds; moves with every merge. */
  timestamp: number
  maxRetries: number
  retryCount: number
  priority: ActionPriority
}
export type QueuedAction = { [Type in OfflineActionType]: QueuedActionOf<Type> }[OfflineActionType]

export type DeadLetterEntry = QueuedAction & {
  /** Milliseconds. */
  failedAt?: number
  lastError?: string
  /** The backend was out of reach, not the action wrong: it goes back to the queue when the backend is well. */
  isPassing?: boolean
}

/** What screens show of the queue; times in milliseconds. */
export interface OfflineStatus {
  isOnline: boolean
  queueSize: number
  pendingScans: number
  pendingPings: number
  pendingChats: number
  pendingIncidents: number
  /** Incidents of which nobody knows although somebody should at once. */
  pendingCalls: number
  lastSyncAttempt: number | null
  lastSuccessfulSync: number | null
  storageWarning: string | null
}

export interface SyncResult {
  /** Nothing failed for good, and nothing waits for another attempt. */
  success: boolean
  synced: number
  failed: number
  remaining: number
  storageWarning: string | null
}
