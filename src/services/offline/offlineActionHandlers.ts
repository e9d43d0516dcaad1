import { createLogger } from '../../config/logger'
import { LogEntryType } from '../../types/log'
import type { OfflineActionType, QueuedAction, QueuedActionOf, StatusPayload } from '../../types/offline'
import type { GeoPoint, PathPoint } from '../../types/site'
import { readTime } from '../../utils/clock'
import { createSessionMissingError } from '../../utils/errors'
import { findFailureKind } from '../../utils/failureKind'
import { isDuplicate, readAnswer } from '../backend/backendAnswers'
import { backendClient } from '../backendClient'
import { saveGuardPathPoints } from '../guardPathService'
import { updateGuardStatus } from '../guardStatusService'
import { pastTime } from '../timeline/logEntryWriter'
import { type KnownCheckpoints, sendEntry, sendIncident, sendScan } from './offlineEntryHandlers'

const logger = createLogger('OfflineService')

const EARLIEST_PING_TIME = Date.UTC(2020, 0, 1)
const CLOCK_TOLERANCE_MS = 60_000

type Handlers = {
  [Type in OfflineActionType]: (action: QueuedActionOf<Type>, checkpoints: KnownCheckpoints) => Promise<void>
}
type AnyHandler = (action: QueuedAction, checkpoints: KnownCheckpoints) => Promise<void>

const HANDLERS: Handlers = {
  SCAN: sendScan,
  CHAT: (action) => sendEntry(action, LogEntryType.CHAT),
  INCIDENT: sendIncident,
  OBSERVATION: (action) => sendEntry(action, LogEntryType.OBSERVATION),
  LOCATION_PING: sendLocationPing,
  PATH_POINTS: sendPathPoints,
  STATUS_UPDATE: ({ payload }) => sendStatus(payload, 'status update'),
  SPEED_ANOMALY: sendSpeedAnomaly,
  GEOFENCE_EVENT: sendGeofenceEvent,
}

/** Sends one action as what it was when it happened. Throws when it did not reach the backend. */
export async function processAction(action: QueuedAction, checkpoints: KnownCheckpoints = new Map()): Promise<void> {
  const send = HANDLERS[action.type] as AnyHandler | undefined
  if (!send) throw new Error(`Unknown action type: ${action.type}`)
  await send(action, checkpoints)
}

async function sendLocationPing({ payload }: QueuedActionOf<'LOCATION_PING'>): Promise<void> {
  const { userId, location, batteryLevel } = payload
  if (!hasCoordinates(location)) {
    logger.warn('Skipping LOCATION_PING: Invalid or null location')
    return
  }
  const fix = { ...location, timestamp: toPlausibleTime(location.timestamp) }
  await savePath([fix], 'location sync', 'Failed to save location ping path point')
  if (batteryLevel != null) await sendStatus({ userId, location: fix, batteryLevel }, 'guard status')
}

async function sendPathPoints({ payload }: QueuedActionOf<'PATH_POINTS'>): Promise<void> {
  const points = payload.locations.filter(hasCoordinates)
  if (points.length === 0) {
    logger.warn('Skipping PATH_POINTS: No valid locations')
    return
  }
  const dated = points.map((point) => ({ ...point, timestamp: pastTime(point.timestamp) }))
  await savePath(dated, 'path sync', 'Failed to save guard path points')
}

async function sendStatus({ userId, location, batteryLevel = null }: StatusPayload, purpose: string): Promise<void> {
  const { success, error, authError, cause } = await updateGuardStatus(userId, location, batteryLevel)
  // Whoever was removed meanwhile has none.
  if (success || findFailureKind(cause) === 'missing') return
  if (authError) throw createSessionMissingError(error || `No active session for ${purpose} sync`)
  throw new Error(error || 'Failed to update guard status', { cause })
}

/** The same anomaly may be sent twice; its id tells. */
async function sendSpeedAnomaly({ id, payload }: QueuedActionOf<'SPEED_ANOMALY'>): Promise<void> {
  if (!backendClient) return
  const { metadata } = payload
  const row = {
    id,
    organization_id: metadata.organizationId,
    user_id: payload.userId,
    from_location_lat: metadata.fromLocationLat,
    from_location_lng: metadata.fromLocationLng,
    to_location_lat: metadata.toLocationLat,
    to_location_lng: metadata.toLocationLng,
    distance_meters: metadata.distanceMeters,
    time_seconds: metadata.timeSeconds,
    speed_mps: metadata.speedMps,
    speed_kmh: metadata.speedKmh,
    anomaly_type: metadata.anomalyType,
    timestamp: new Date(metadata.timestamp).toISOString(),
  }
  try {
    await readAnswer(backendClient.from('speed_anomalies').insert(row))
  } catch (error) {
    if (!isDuplicate(error)) throw error
  }
}

async function sendGeofenceEvent({ timestamp, payload }: QueuedActionOf<'GEOFENCE_EVENT'>): Promise<void> {
  if (!backendClient) return
  const { metadata } = payload
  await readAnswer(
    backendClient.rpc('log_geofence_event', {
      p_organization_id: metadata.organizationId,
      p_user_id: payload.userId,
      p_site_id: metadata.siteId,
      p_event_type: metadata.eventType,
      p_location_lat: metadata.locationLat,
      p_location_lng: metadata.locationLng,
      p_accuracy: metadata.accuracy ?? null,
      p_distance_from_site: metadata.distanceFromSite,
      p_timestamp: new Date(metadata.timestamp ?? timestamp).toISOString(),
    }),
  )
}

async function savePath(points: PathPoint[], purpose: string, failure: string): Promise<void> {
  const { success, authError, error } = await saveGuardPathPoints(points)
  if (success) return
  if (authError) throw createSessionMissingError(`No active session for ${purpose}`)
  throw new Error(failure, { cause: error })
}

function hasCoordinates(location: GeoPoint | null | undefined): location is GeoPoint {
  return location?.lat != null && location.lng != null
}

/** Some phones date a fix to 1970 or to the future. */
function toPlausibleTime(timestamp: number | undefined): number {
  const now = readTime()
  if (timestamp && timestamp >= EARLIEST_PING_TIME && timestamp <= now + CLOCK_TOLERANCE_MS) return pastTime(timestamp)
  logger.warn('LOCATION_PING has invalid timestamp, using current time:', timestamp)
  return now
}
