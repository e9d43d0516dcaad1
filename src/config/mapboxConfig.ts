import { BUILD_SETTINGS } from './buildSettings'
import { GPS_ACCURACY_MODERATE_M, GPS_ACCURACY_POOR_M } from './constants'
import { createLogger } from './logger'

const logger = createLogger('MapboxConfig')

export const MAP_ACCESS_TOKEN = BUILD_SETTINGS.VITE_MAP_TOKEN
export const MAP_API_URL = 'https://api.mapbox.com'

export const MAP_STYLES = {
  dark: 'mapbox://styles/mapbox/dark-v11',
  light: 'mapbox://styles/mapbox/light-v11',
  satellite: 'mapbox://styles/mapbox/satellite-streets-v12',
  streets: 'mapbox://styles/mapbox/streets-v12',
  outdoors: 'mapbox://styles/mapbox/outdoors-v12',
} as const
export type MapStyleKey = keyof typeof MAP_STYLES

export const MAP_DEFAULTS = {
  zoom: 16,
  minZoom: 2,
  maxZoom: 22,
  pitch: 0,
  bearing: 0,
  /** Longitude first, as the renderer wants it: the middle of the country. */
  center: [-98.5795, 39.8283] as [number, number],
} as const

/** Metres. A fix within `moderate` may start a patrol outdoors; beyond `poor` the signal counts as weak. */
export const GPS_ACCURACY_THRESHOLDS = { moderate: GPS_ACCURACY_MODERATE_M, poor: GPS_ACCURACY_POOR_M } as const

export const GEOLOCATE_OPTIONS = {
  positionOptions: { enableHighAccuracy: true, timeout: 60_000, maximumAge: 30_000 },
  showUserHeading: true,
  showAccuracyCircle: true,
} as const

if (!/^[ps]k\./.test(MAP_ACCESS_TOKEN)) {
  logger.warn('VITE_MAP_TOKEN does not look like a valid provider token: it should begin with "pk." or "sk."')
}

interface StaticMapOptions {
  styleId?: string
  /** Six hexadecimal digits. */
  pinColor?: string
  zoom?: number
  /** Logical pixels. */
  width?: number
  height?: number
  scale?: number
}

/** The address of a picture of the map with one pin; null without a proper position. */
export function staticMapUrl(lat: number, lng: number, options: StaticMapOptions = {}): string | null {
  if (!Number.isFinite(lat) || !Number.isFinite(lng)) return null
  const { styleId = 'streets-v12', pinColor = '06b6d4', zoom = 15, width = 800, height = 450, scale = 2 } = options
  const pin = `pin-l-marker+${pinColor}(${lng},${lat})`
  const size = `${width}x${height}${scale > 1 ? `@${scale}x` : ''}`
  const view = `${lng},${lat},${zoom}`
  return `${MAP_API_URL}/styles/v1/mapbox/${styleId}/static/${pin}/${view}/${size}?access_token=${MAP_ACCESS_TOKEN}`
}
