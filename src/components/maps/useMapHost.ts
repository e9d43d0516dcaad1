import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { createLogger } from '../../config/logger'
import type { MapStyleKey } from '../../config/mapboxConfig'
import { useTheme } from '../../providers/ThemeProvider'
import { isValidLocation } from '../../services/geocodingService'
import type { GpsFix, GpsStatusUpdate } from '../../types/gps'
import type { MapCallbacks, MapContent, MapPoint } from '../../types/maps'
import { MapHost, type MapHostOptions } from './mapHost'

const logger = createLogger('MapboxMap')

interface MapHostInput {
  options: Omit<MapHostOptions, 'styleKey' | 'center' | 'knownLocation'>
  mapStyle?: MapStyleKey
  center?: MapPoint | null
  content: MapContent
  callbacks: MapCallbacks
}

/** Keeps one map in the container and in step with the properties; each retry builds a new one. */
export function useMapHost({ options, mapStyle, center, content, callbacks }: MapHostInput) {
  const container = useRef<HTMLDivElement>(null)
  const host = useRef<MapHost | null>(null)
  const [isMapReady, setIsMapReady] = useState(false)
  const [mapError, setMapError] = useState<string | null>(null)
  const [retryCount, setRetryCount] = useState(0)
  const knownLocation = useRef<GpsStatusUpdate>(undefined)
  const styleKey = useStyleKey(mapStyle)

  const createHost = useEffectEvent((element: HTMLElement) => {
    const start = {
      ...options,
      styleKey,
      center: chooseStart(center, content.site),
      knownLocation: knownLocation.current,
    }
    const created = new MapHost(element, start, listener)
    created.show(content)
    return created
  })
  // The newest callbacks, whenever the map calls.
  const call = useEffectEvent((use: (current: MapCallbacks) => void) => use(callbacks))
  const listener = {
    onReady() {
      setIsMapReady(true)
      call((current) => current.onMapReady?.())
    },
    onFailure(message: string) {
      setMapError(message)
      call((current) => current.onMapError?.(message))
    },
    onChange(update: GpsStatusUpdate) {
      knownLocation.current = update
      call((current) => current.onGPSChange?.(update))
    },
    onFix: (fix: GpsFix) => call((current) => current.onLocationUpdate?.(fix)),
    onGuardSelect: (id: string) => call((current) => current.onGuardSelect?.(id)),
    onSiteSelect: (id: string) => call((current) => current.onSiteSelect?.(id)),
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: each retry builds a new map.
  useEffect(() => {
    if (!container.current) return
    const created = createHost(container.current)
    host.current = created
    call((current) => current.onRetryGPSRef?.(created.retryGps))
    return () => {
      created.end()
      host.current = null
      call((current) => current.onRetryGPSRef?.(null))
    }
  }, [retryCount])

  useEffect(() => host.current?.show(content), [content])
  useEffect(() => host.current?.setStyle(styleKey), [styleKey])

  const { minAccuracy, isIndoorSite } = options.location ?? {}
  useEffect(() => {
    if (minAccuracy !== undefined) host.current?.grade({ minAccuracy, isIndoorSite: isIndoorSite === true })
  }, [minAccuracy, isIndoorSite])

  const { lat, lng } = center ?? {}
  useEffect(() => {
    if (!isMapReady || lat === undefined || lng === undefined) return
    if (isValidLocation({ lat, lng })) host.current?.flyTo({ lat, lng })
  }, [isMapReady, lat, lng])

  return {
    container,
    isMapReady,
    mapError,
    retryCount,
    retry() {
      logger.info('Retrying map initialization', retryCount + 1)
      setMapError(null)
      setIsMapReady(false)
      setRetryCount(retryCount + 1)
    },
    zoom: (direction: 'in' | 'out') => host.current?.zoom(direction),
  }
}

function chooseStart(center: MapPoint | null | undefined, site: MapContent['site']): MapPoint | null {
  if (center && isValidLocation(center)) return center
  return site && isValidLocation(site.location, site.address) ? site.location : null
}

/** Follows the theme, except on satellite pictures, which know none. */
function useStyleKey(mapStyle: MapStyleKey | undefined): MapStyleKey {
  const { theme } = useTheme()
  const themed = theme === 'dark' ? 'dark' : 'light'
  const [styleKey, setStyleKey] = useState(mapStyle ?? themed)
  const [followedTheme, setFollowedTheme] = useState(theme)
  if (theme !== followedTheme) {
    setFollowedTheme(theme)
    if (styleKey !== 'satellite') setStyleKey(themed)
  }
  return styleKey
}
