import type { LogEntry } from '../types/log'
import type { GeoPoint } from '../types/site'

/**
 * The newest place known of an officer: help must go there. An incident, a scan or a check-in takes a fix of its own; other
 * entries have the one before.
 */
export function findLastPlace(logs: LogEntry[], fix: GeoPoint | null): GeoPoint | null {
  return logs.reduce<GeoPoint | null>((last, { location, timestamp }) => {
    if (typeof location?.lat !== 'number' || typeof location.lng !== 'number') return last
    const place = { ...location, timestamp: location.timestamp || timestamp }
    return place.timestamp > (last?.timestamp ?? 0) ? place : last
  }, fix)
}
