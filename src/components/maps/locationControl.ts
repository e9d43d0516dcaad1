import { GEOLOCATE_OPTIONS } from '../../config/mapboxConfig'
import type { RawFix } from '../../utils/gpsFixFilter'
import type { Renderer } from './loadRenderer'

type GeolocateControl = InstanceType<Renderer['GeolocateControl']>

/** `code` as browsers number them: 1 denied, 2 unavailable, 3 timeout. */
export interface PositionError {
  code?: number
  message?: string
}

export interface PositionListener {
  onStart(): void
  onFix(fix: RawFix): void
  onError(error: PositionError): void
}

/** Asks for the device's position, again at each `start`, until `end`. */
export interface PositionSource {
  start(): void
  end(): void
}

/** At most: back to following, off, on. */
const MAX_PRESSES = 3

/** The map's own button and dot for the person's position. */
export class LocationControl implements PositionSource {
  readonly element: GeolocateControl
  private requestCount = 0

  constructor(
    { GeolocateControl }: Renderer,
    trackUserLocation: boolean,
    private readonly listener: PositionListener,
  ) {
    const { geolocation } = navigator
    this.element = new GeolocateControl({
      ...GEOLOCATE_OPTIONS,
      trackUserLocation,
      ...(geolocation && { geolocation: this.countRequests(geolocation) }),
    })
    this.element.on('trackuserlocationstart', () => listener.onStart())
    this.element.on('geolocate', ({ coords: { latitude, longitude, accuracy }, timestamp }) =>
      listener.onFix({ lat: latitude, lng: longitude, accuracy, takenAt: timestamp || Date.now() }),
    )
    this.element.on('error', (error) => listener.onError(error))
  }

  /** The control knows one press only, which may also turn it off: press on until it has asked the device anew. */
  start(): void {
    const { requestCount } = this
    for (let press = 0; press < MAX_PRESSES && this.requestCount === requestCount; press++) {
      if (this.element.trigger()) continue
      this.element.once('ready', () => this.start())
      return
    }
  }

  /** The map ends the rest, but would leave the compass on. */
  end(): void {
    this.element.setShowUserHeading(false)
  }

  private countRequests(geolocation: Geolocation): Geolocation {
    const { positionOptions } = GEOLOCATE_OPTIONS
    return {
      clearWatch: (id) => geolocation.clearWatch(id),
      getCurrentPosition: (onFix, onError) => {
        this.requestCount++
        geolocation.getCurrentPosition(onFix, onError, positionOptions)
      },
      // The control's own options would take minutes-old positions after a restart.
      watchPosition: (onFix, onError) => {
        this.requestCount++
        const tellError = (error: GeolocationPositionError) => {
          onError?.(error)
          // Once a permission was refused, the control keeps all later timeouts to itself.
          if (error.code === error.TIMEOUT) this.listener.onError(error)
        }
        return geolocation.watchPosition(onFix, tellError, positionOptions)
      },
    }
  }
}
