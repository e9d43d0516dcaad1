/** Whether a position can be right: geocoders and forms like to answer with Los Angeles. */
import { createLogger } from '../config/logger'

const logger = createLogger('GeocodingService')

export interface Box {
  lat: [number, number]
  lng: [number, number]
}

const LOS_ANGELES_BOUNDS: Box = { lat: [33.5, 34.5], lng: [-118.9, -117.3] }

/** Where geocoders and forms put what they could not place. */
const KNOWN_DEFAULT_POINTS = [
  { lat: 34.0522, lng: -118.2437 },
  { lat: 34.0525, lng: -118.244 },
  { lat: 34.07, lng: -118.38 },
]
const DEFAULT_POINT_TOLERANCE = 0.001

const LOS_ANGELES_WORDS = [
  /los\s*angeles|hollywood|beverly\s*hills|santa\s*monica|pasadena|glendale|burbank|long\s*beach|anaheim|irvine/i,
  /orange\s*county/i,
  /,\s*la\s*,/i,
  /,\s*la\s+\d{5}/i,
  /[\s,]ca[\s,]*(?:\d{5}(?:-\d{4})?)?\s*(?:,\D*)?$/i,
  /,\s*california\b/i,
]

export function looksLikeLosAngelesAddress(address: string): boolean {
  return LOS_ANGELES_WORDS.some((words) => words.test(address))
}

/** Whether a map may be centred on the point. */
export function isValidLocation(point: { lat: number; lng: number } | null | undefined, address?: string): boolean {
  if (!point || !isNumber(point.lat) || !isNumber(point.lng) || (point.lat === 0 && point.lng === 0)) return false
  const { lat, lng } = point
  if (address) {
    const isRejected = isInLosAngeles(lat, lng) && !looksLikeLosAngelesAddress(address)
    if (isRejected) logger.warn('Rejected LA-area coordinates for non-LA address')
    return !isRejected
  }
  const isDefault = KNOWN_DEFAULT_POINTS.some(
    (known) =>
      Math.abs(known.lat - lat) < DEFAULT_POINT_TOLERANCE && Math.abs(known.lng - lng) < DEFAULT_POINT_TOLERANCE,
  )
  if (isDefault) logger.warn('Rejected default LA coordinates (no address context)')
  return !isDefault
}

function isNumber(value: unknown): value is number {
  return typeof value === 'number' && !Number.isNaN(value)
}

export function isInLosAngeles(lat: number, lng: number): boolean {
  return isInside(LOS_ANGELES_BOUNDS, lat, lng)
}

export function isInside({ lat: [south, north], lng: [west, east] }: Box, lat: number, lng: number): boolean {
  return lat >= south && lat <= north && lng >= west && lng <= east
}
