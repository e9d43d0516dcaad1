import { createLogger } from '../config/logger'
import { MAP_ACCESS_TOKEN, MAP_API_URL } from '../config/mapboxConfig'
import { extractStateFromAddress, US_STATE_NAMES } from '../utils/usAddress'
import { isInLosAngeles, looksLikeLosAngelesAddress } from '../utils/validLocation'
import { withTimeout } from '../utils/withTimeout'

export { validateCoordinatesForAddress } from '../utils/usAddress'
export { isValidLocation } from '../utils/validLocation'

const logger = createLogger('GeocodingService')

const MIN_ADDRESS_LENGTH = 5
const MAX_RESULTS = 5
const MAX_REQUESTS = 30
const RATE_WINDOW_MS = 60_000
const ANSWER_TIMEOUT_MS = 10_000

export type GeocodeErrorCode = 'INVALID_ADDRESS' | 'API_ERROR' | 'NO_RESULTS' | 'SUSPICIOUS_LOCATION'

export interface GeocodeResult {
  lat: number
  lng: number
  formattedAddress: string
  confidence: 'high' | 'low'
  state?: string
  city?: string
  postcode?: string
}

interface GeocodeError {
  code: GeocodeErrorCode
  /** For the person who typed the address. */
  message: string
  details?: { expectedState: string; resultState?: string; lat: number; lng: number }
}

export type GeocodeAnswer =
  | { success: true; result: GeocodeResult; error?: undefined }
  | { success: false; error: GeocodeError; result?: undefined }

interface Feature {
  geometry: { coordinates: [number, number] }
  properties: {
    /** "address", "street", or an area such as "place" and "postcode". */
    feature_type?: string
    full_address?: string
    name?: string
    context?: {
      region?: { region_code?: string; name?: string }
      place?: { name?: string }
      postcode?: { name?: string }
    }
  }
}

let requestTimes: number[] = []

/** Finds the place of an address in the United States. Never throws. */
export async function geocodeAddress(
  address: string,
  { signal }: { signal?: AbortSignal } = {},
): Promise<GeocodeAnswer> {
  const query = (address ?? '').trim()
  if (query.length < MIN_ADDRESS_LENGTH) return fail('INVALID_ADDRESS', 'Address is too short or empty')
  const waitMs = takeRequestSlot()
  if (waitMs !== null) {
    const seconds = Math.ceil(waitMs / 1000)
    return fail('API_ERROR', `Too many geocoding requests. Please wait ${seconds} seconds.`)
  }
  try {
    const request = fetch(buildRequestUrl(query), { headers: { Accept: 'application/json' }, signal })
    const response = await withTimeout(request, ANSWER_TIMEOUT_MS)
    if (!response.ok) return fail('API_ERROR', `Geocoding API error: ${response.status}`)
    const { features = [] } = (await response.json()) as { features?: Feature[] }
    const expectedState = extractStateFromAddress(query)
    const feature = chooseFeature(features, expectedState)
    if (!feature || isArea(feature)) {
      return fail('NO_RESULTS', 'Address not found. Please check the address and try again.')
    }
    return judge(feature, query, expectedState)
  } catch (error) {
    if (signal?.aborted) return fail('API_ERROR', 'Request cancelled')
    logger.error('Geocoding failed:', error)
    return fail('API_ERROR', 'Failed to geocode address. Please try again.')
  }
}

/** Null when the request may go out, else how long to wait (ms). */
function takeRequestSlot(): number | null {
  const now = Date.now()
  requestTimes = requestTimes.filter((time) => now - time <= RATE_WINDOW_MS)
  const [oldest = now] = requestTimes
  if (requestTimes.length >= MAX_REQUESTS) {
    logger.warn('Too many geocoding requests')
    return Math.max(0, RATE_WINDOW_MS - (now - oldest))
  }
  requestTimes.push(now)
  return null
}

function buildRequestUrl(query: string): string {
  const parameters = `q=${encodeURIComponent(query)}&country=us&limit=${MAX_RESULTS}&access_token=${MAP_ACCESS_TOKEN}`
  return `${MAP_API_URL}/search/geocode/v6/forward?${parameters}`
}

/** The first result in the state that the address names, else the first of all. */
function chooseFeature(features: Feature[], expectedState: string | undefined): Feature | undefined {
  if (!expectedState) return features[0]
  const stateName = US_STATE_NAMES[expectedState]?.toUpperCase()
  const match = features.find(({ properties }) => {
    const { region_code: code, name } = properties.context?.region ?? {}
    return code?.toUpperCase() === expectedState || (name !== undefined && name.toUpperCase() === stateName)
  })
  if (!match && features.length > 0) {
    const found = features.map(
      ({ properties }) => `${properties.context?.region?.region_code}: ${properties.full_address}`,
    )
    logger.warn(`No result in ${expectedState}:`, found)
  }
  return match ?? features[0]
}

/** Where it does not know the street, the provider answers with the middle of the town. */
function isArea({ properties: { feature_type: type = 'address' } }: Feature): boolean {
  return !/address|street/.test(type)
}

function judge({ geometry, properties }: Feature, query: string, expectedState: string | undefined): GeocodeAnswer {
  const [lng, lat] = geometry.coordinates
  const state = properties.context?.region?.region_code?.toUpperCase()
  if (isInLosAngeles(lat, lng) && !looksLikeLosAngelesAddress(query)) {
    if (expectedState && expectedState !== 'CA') {
      const name = US_STATE_NAMES[expectedState] ?? expectedState
      const message = `The geocoded location appears to be in Los Angeles, but the address is in ${name}. Please verify the address or use GPS location.`
      return fail('SUSPICIOUS_LOCATION', message, { expectedState, resultState: state, lat, lng })
    }
    if (!expectedState && state !== 'CA') logger.warn('The result lies in Los Angeles, but names another state:', state)
  }
  const isElsewhere = expectedState !== undefined && state !== expectedState
  if (isElsewhere) logger.warn(`Expected a result in ${expectedState}, got ${state}`)
  const result: GeocodeResult = {
    lat,
    lng,
    formattedAddress: properties.full_address || properties.name || query,
    confidence: isElsewhere || properties.feature_type === 'street' ? 'low' : 'high',
    state,
    city: properties.context?.place?.name,
    postcode: properties.context?.postcode?.name,
  }
  return { success: true, result }
}

function fail(code: GeocodeErrorCode, message: string, details?: GeocodeError['details']): GeocodeAnswer {
  return { success: false, error: { code, message, ...(details && { details }) } }
}
