import { createLogger } from '../../config/logger'
import { MAP_DEFAULTS, MAP_STYLES, type MapStyleKey } from '../../config/mapboxConfig'
import type { MapContent, MapPoint } from '../../types/maps'
import { getErrorMessage } from '../../utils/errors'
import { isOnEarth } from './features'
import { GuardDots } from './guardDots'
import { GuardPaths } from './guardPaths'
import { showHeatmap } from './heatmap'
import { dropPrewarmedWorker, type Renderer } from './loadRenderer'
import type { LocationControl } from './locationControl'
import { MapMarkers } from './mapMarkers'
import type { RendererMap } from './renderer'

const logger = createLogger('MapboxMap')

const STYLE_WATCH_MS = 10_000
const STYLE_RETRY_MS = 5000
/** The layout has settled by then. */
const RESIZE_DELAY_MS = 100
/** Phones take the drawing surface from apps in the background, and mostly give it back at once. */
const SURFACE_WATCH_MS = 5000
/** A checkpoint becomes overdue by itself. */
const MARKER_REFRESH_MS = 60_000

export interface MapOptions {
  styleKey: MapStyleKey
  center: MapPoint | null
  interactive: boolean
  maxTileCacheSize?: number
  fadeDuration?: number
}

interface MapListener {
  /** The map has loaded. */
  onLoad(): void
  onFailure(message: string): void
  onGuardSelect(guardId: string): void
  onSiteSelect(siteId: string): void
}

/** One map on the page, from its creation to its removal. Nothing of it runs on afterwards. */
export class MapSession {
  private readonly map: RendererMap
  private readonly markers: MapMarkers
  private readonly dots: GuardDots
  private readonly paths: GuardPaths
  private readonly timers = new Set<ReturnType<typeof setTimeout>>()
  private readonly listeners = new AbortController()
  private readonly sizeObserver: ResizeObserver
  private content: MapContent | null = null
  /** What the layers show by now; null when the map has none of them. */
  private drawn: MapContent | null = null
  private styleKey: MapStyleKey
  private hasStyle = false
  private hasLoaded = false
  private surfaceWatch: ReturnType<typeof setTimeout> | undefined
  private styleRetry: ReturnType<typeof setTimeout> | undefined

  constructor(
    private readonly renderer: Renderer,
    private readonly container: HTMLElement,
    { styleKey, center, interactive, maxTileCacheSize, fadeDuration }: MapOptions,
    control: LocationControl | null,
    private readonly listener: MapListener,
  ) {
    const { zoom, minZoom, maxZoom, pitch, bearing } = MAP_DEFAULTS
    this.styleKey = styleKey
    this.map = new renderer.RendererMap({
      container,
      style: MAP_STYLES[styleKey],
      center: isOnEarth(center) ? center : MAP_DEFAULTS.center,
      zoom,
      minZoom,
      maxZoom,
      pitch,
      bearing,
      interactive,
      attributionControl: false,
      pitchWithRotate: false,
      performanceMetricsCollection: false,
      ...(maxTileCacheSize !== undefined && { maxTileCacheSize }),
      ...(fadeDuration !== undefined && { fadeDuration }),
    })
    this.map.addControl(new renderer.AttributionControl({ compact: true }), 'bottom-right')
    if (control) this.map.addControl(control.element, 'top-right')
    this.markers = new MapMarkers(renderer, this.map, (id) => listener.onSiteSelect(id))
    this.dots = new GuardDots(this.map, (id) => listener.onGuardSelect(id))
    this.paths = new GuardPaths(renderer, this.map)
    this.sizeObserver = new ResizeObserver(() => this.fit())
    this.listen()
  }

  show(content: MapContent): void {
    this.content = content
    this.draw()
  }

  setStyle(styleKey: MapStyleKey): void {
    if (styleKey === this.styleKey) return
    this.styleKey = styleKey
    // Until the new one is here, the map takes no layers and throws at whoever tries.
    this.hasStyle = false
    this.loadStyle()
  }

  flyTo(center: MapPoint, durationMs = 1000): void {
    if (isOnEarth(center)) this.map.flyTo({ center, zoom: MAP_DEFAULTS.zoom, duration: durationMs })
  }

  zoom(direction: 'in' | 'out'): void {
    if (direction === 'in') this.map.zoomIn()
    else this.map.zoomOut()
  }

  end(): void {
    this.listeners.abort()
    this.sizeObserver.disconnect()
    for (const timer of this.timers) clearTimeout(timer)
    this.markers.end()
    this.dots.end()
    this.paths.end()
    this.map.remove()
    if (!this.hasLoaded) dropPrewarmedWorker(this.renderer)
  }

  private loadStyle(): void {
    clearTimeout(this.styleRetry)
    // Wholly replaced: a comparison of the two would take our layers away without a word.
    this.map.setStyle(MAP_STYLES[this.styleKey], {
      diff: false,
      localFontFamily: null,
      localIdeographFontFamily: 'sans-serif',
    })
  }

  private listen(): void {
    const { map } = this
    const styleWatch = this.later(STYLE_WATCH_MS, () => logger.warn('Map style/tiles not loaded after 10s'))
    map.once('styledata', () => clearTimeout(styleWatch))
    map.once('load', () => {
      this.hasLoaded = true
      this.listener.onLoad()
      this.later(RESIZE_DELAY_MS, () => this.fit())
    })
    // Also after each change of style, which takes all images, sources and layers away.
    map.on('style.load', () => {
      this.hasStyle = true
      this.drawn = null
      this.dots.addLayers()
      this.draw()
    })
    map.on('error', ({ error }) => this.judgeError(describeError(error)))
    map.on('webglcontextlost', () => this.watchSurface())
    map.on('webglcontextrestored', () => this.watchSurface())
    this.refreshMarkers()
    this.sizeObserver.observe(this.container)
    const refit = () => this.later(RESIZE_DELAY_MS, () => this.fit())
    window.addEventListener('resize', refit, this.listeners)
    const onVisibilityChange = () => {
      this.watchSurface()
      if (document.visibilityState === 'visible') refit()
    }
    document.addEventListener('visibilitychange', onVisibilityChange, this.listeners)
  }

  /** The renderer waits for its drawing surface without a word, however long that takes. */
  private watchSurface(): void {
    clearTimeout(this.surfaceWatch)
    const isLost = this.map.getCanvas().getContext('webgl2')?.isContextLost()
    if (!isLost || document.visibilityState !== 'visible') return
    this.surfaceWatch = this.later(SURFACE_WATCH_MS, () => this.listener.onFailure('WebGL context lost'))
  }

  /** Draws what has changed. Markers are page elements and need no style; layers do. */
  private draw(): void {
    const { content, drawn } = this
    if (!content) return
    this.markers.show(content)
    if (!this.hasStyle) return
    this.drawn = content
    const hasChanged = (...keys: (keyof MapContent)[]) => keys.some((key) => content[key] !== drawn?.[key])
    if (hasChanged('guards')) this.dots.setGuards(content.guards)
    if (hasChanged('guards', 'selectedGuardId', 'comparisonMode')) {
      this.paths.show(content.guards, content.selectedGuardId, content.comparisonMode)
    }
    if (hasChanged('heatmapData', 'showHeatmap')) showHeatmap(this.map, content.heatmapData, content.showHeatmap)
  }

  /** Refused access and a lost drawing surface take the map away; a missing tile does not. */
  private judgeError(message: string): void {
    if (/401|403|access token|unauthorized|forbidden/i.test(message)) {
      this.listener.onFailure(
        'Mapbox access token is invalid or expired. Please check the VITE_MAP_TOKEN build setting.',
      )
    } else if (/webgl|context lost|container/i.test(message)) {
      this.listener.onFailure(message)
    } else {
      logger.warn('Map non-fatal error (ignored):', message)
      clearTimeout(this.styleRetry)
      // The renderer asks for a style only once: opened in a dead spot, the map would stay empty.
      this.styleRetry = this.later(STYLE_RETRY_MS, () => !this.hasStyle && this.loadStyle())
    }
  }

  private refreshMarkers(): void {
    this.later(MARKER_REFRESH_MS, () => {
      if (this.content) this.markers.show(this.content)
      this.refreshMarkers()
    })
  }

  private fit(): void {
    const { clientWidth, clientHeight } = this.container
    if (clientWidth > 0 && clientHeight > 0) this.map.resize()
  }

  private later(delayMs: number, run: () => void): ReturnType<typeof setTimeout> {
    const timer = setTimeout(() => {
      this.timers.delete(timer)
      run()
    }, delayMs)
    this.timers.add(timer)
    return timer
  }
}

/** Since HTTP/2 a refusal has no text, only its number. */
function describeError(error: Error & { status?: number }): string {
  const message = getErrorMessage(error, '')
  return [error.status, message].filter(Boolean).join(' ') || 'Unknown map error'
}
