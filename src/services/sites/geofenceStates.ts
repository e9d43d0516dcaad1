/** Whether an officer is on the site, as far as the positions of the patrol have told: it outlives a reload. */
import { DAY_MS } from '../../config/constants'
import { createLogger } from '../../config/logger'
import type { GeofenceEventType } from '../../types/offline'

const logger = createLogger('LocationService')

const KEY_PREFIX = 'tq_location_geofence:'

export interface GeofenceState {
  isWithinGeofence: boolean
  lastEventType: GeofenceEventType | null
  /** Milliseconds; 0 for none. */
  lastEventTime: number
  /** When the warm-up began: at the first position after a start or a reload. */
  initializedAt?: number
  consecutiveOutsideCount: number
}

/** By "<user>:<site>". */
const states = new Map<string, GeofenceState>()

export function readGeofenceState(pair: string): GeofenceState | undefined {
  const known = states.get(pair)
  if (known) return known
  try {
    const stored = JSON.parse(localStorage.getItem(KEY_PREFIX + pair) ?? 'null')
    if (!stored) return undefined
    if (typeof stored.isWithinGeofence === 'boolean' && Date.now() - (stored.savedAt ?? 0) <= DAY_MS) {
      const { isWithinGeofence, lastEventType, lastEventTime } = stored
      return {
        isWithinGeofence,
        lastEventType: lastEventType || null,
        lastEventTime: lastEventTime || 0,
        consecutiveOutsideCount: 0,
      }
    }
    logger.warn('Ignoring an unreadable or outdated geofence state')
    localStorage.removeItem(KEY_PREFIX + pair)
  } catch (error) {
    logger.warn('Failed to read the geofence state:', error)
  }
  return undefined
}

export function writeGeofenceState(pair: string, state: GeofenceState): void {
  states.set(pair, state)
  try {
    localStorage.setItem(KEY_PREFIX + pair, JSON.stringify({ ...state, savedAt: Date.now() }))
  } catch (error) {
    logger.warn('Failed to keep the geofence state:', error)
  }
}

export function removeGeofenceState(pair: string): void {
  states.delete(pair)
  localStorage.removeItem(KEY_PREFIX + pair)
}
