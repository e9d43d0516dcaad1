import { createLogger } from '../../config/logger'
import { MAP_ACCESS_TOKEN, type MapStyleKey } from '../../config/mapboxConfig'
import type { GpsStatusUpdate } from '../../types/gps'
import type { MapContent, MapPoint } from '../../types/maps'
import { getErrorMessage } from '../../utils/errors'
import { loadRenderer, prewarmRenderer } from './loadRenderer'
import { type MapOptions, MapSession } from './mapSession'
import { type FixGrading, UserLocation, type UserLocationListener, type UserLocationOptions } from './userLocation'

const logger = createLogger('MapboxMap')

const FIRST_FIX_FLIGHT_MS = 1500
const LOCATE_DELAY_MS = 200
const LOAD_WATCH_MS = 15_000

export interface MapHostOptions extends MapOptions {
  prewarmWorker: boolean
  /** Null: the map has nothing to do with the device's position. */
  location: UserLocationOptions | null
  /** What a map before this one knew. */
  knownLocation?: GpsStatusUpdate
}

export interface MapHostListener extends UserLocationListener {
  onReady(): void
  onFailure(message: string): void
  onGuardSelect(guardId: string): void
  onSiteSelect(siteId: string): void
}

/** A map and the device's position on it. When the map fails, the position goes on without it. */
export class MapHost {
  private session: MapSession | null = null
  private readonly location: UserLocation | null
  private content: MapContent | null = null
  private styleKey: MapStyleKey
  private center: MapPoint | null = null
  private locateTimer: ReturnType<typeof setTimeout> | undefined
  private readonly loadWatch: ReturnType<typeof setTimeout>
  private isReady = false
  private isEnded = false

  constructor(
    container: HTMLElement,
    private readonly options: MapHostOptions,
    private readonly listener: MapHostListener,
  ) {
    this.styleKey = options.styleKey
    this.location =
      options.location &&
      new UserLocation(
        options.location,
        {
          onChange: (update) => listener.onChange(update),
          onFix: (fix, isFirst) => {
            listener.onFix(fix, isFirst)
            if (isFirst) this.session?.flyTo(fix, FIRST_FIX_FLIGHT_MS)
          },
        },
        options.knownLocation,
      )
    // The map's library may hang as well as the map.
    this.loadWatch = setTimeout(() => {
      logger.warn('Map load timed out after 15s — forcing ready state')
      this.becomeReady()
      this.location?.goOnWithoutMap()
    }, LOAD_WATCH_MS)
    this.open(container).catch((error) => this.fail(getErrorMessage(error, '') || 'Failed to initialize map'))
  }

  show(content: MapContent): void {
    this.content = content
    this.session?.show(content)
  }

  setStyle(styleKey: MapStyleKey): void {
    this.styleKey = styleKey
    this.session?.setStyle(styleKey)
  }

  flyTo(center: MapPoint): void {
    this.center = center
    this.session?.flyTo(center)
  }

  zoom(direction: 'in' | 'out'): void {
    this.session?.zoom(direction)
  }

  grade(grading: FixGrading): void {
    this.location?.grade(grading)
  }

  retryGps = (): void => this.location?.retry()

  end(): void {
    this.isEnded = true
    clearTimeout(this.loadWatch)
    clearTimeout(this.locateTimer)
    this.location?.end()
    this.session?.end()
  }

  private async open(container: HTMLElement): Promise<void> {
    const renderer = await (MAP_ACCESS_TOKEN ? loadRenderer() : null)
    if (this.isEnded) return
    if (!renderer) return this.fail('Maps are not set up for this app yet. Everything else works without them.')
    if (this.options.prewarmWorker) prewarmRenderer(renderer)
    const options = { ...this.options, styleKey: this.styleKey, center: this.center ?? this.options.center }
    const control = this.location?.createControl(renderer) ?? null
    this.session = new MapSession(renderer, container, options, control, {
      onLoad: () => {
        clearTimeout(this.loadWatch)
        this.becomeReady()
        this.locateTimer = setTimeout(() => control && this.location?.follow(control), LOCATE_DELAY_MS)
      },
      onFailure: (message) => this.fail(message),
      onGuardSelect: (id) => this.listener.onGuardSelect(id),
      onSiteSelect: (id) => this.listener.onSiteSelect(id),
    })
    if (this.content) this.session.show(this.content)
  }

  private becomeReady(): void {
    if (this.isReady) return
    this.isReady = true
    this.listener.onReady()
  }

  private fail(message: string): void {
    if (this.isEnded) return
    logger.error('The map has failed:', message)
    clearTimeout(this.loadWatch)
    clearTimeout(this.locateTimer)
    this.session?.end()
    this.session = null
    this.listener.onFailure(message)
    this.location?.goOnWithoutMap()
  }
}
