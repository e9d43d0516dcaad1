import { createLogger } from '../../config/logger'
import { GEOLOCATE_OPTIONS } from '../../config/mapSettings'
import { ensureLocationPermission, getBestPosition } from '../../services/positionService'
import type { GpsFix, GpsSignalState, GpsStatusUpdate } from '../../types/gps'
import { isNativeApp } from '../../utils/deviceDetection'
import { getErrorMessage } from '../../utils/errors'
import { GpsFixFilter, type RawFix } from '../../utils/gpsFixFilter'
import type { Renderer } from './loadRenderer'

const logger = createLogger('MapboxMap')

const GPS_ACQUISITION_TIMEOUT_MS = 30_000
const STALE_RETRY_MS = 500
/** The phone's permission dialog needs a moment to go away. */
const NATIVE_START_DELAY_MS = 250
const DEVICE_FIX_INTERVAL_MS = 10_000
const STATUS_BY_CODE: Record<number, GpsSignalState> = { 1: 'permission_denied', 2: 'unavailable', 3: 'timeout' }

export interface UserLocationOptions {
  trackUserLocation: boolean
  /** Metres. */
  minAccuracy: number
  isIndoorSite: boolean
}

export interface UserLocationListener {
  onChange(update: GpsStatusUpdate): void
  onFix(fix: GpsFix, isFirst: boolean): void
}

type GeolocateControl = InstanceType<Renderer['GeolocateControl']>

/**
 * Where the device is, graded for whoever must decide something by it. The fixes come from the map's own control;
 * when there is no map to ask, from the device.
 */
export class UserLocation {
  private state: GpsStatusUpdate = { status: 'initializing', location: null, accuracy: null, error: null }
  private readonly filter = new GpsFixFilter()
  private readonly timers = new Set<ReturnType<typeof setTimeout>>()
  private acquisitionTimer: ReturnType<typeof setTimeout> | undefined
  private control: GeolocateControl | null = null
  private hasFirstFix = false
  private isEnded = false
  private permission: Promise<boolean> | null = null

  constructor(
    private readonly options: UserLocationOptions,
    private readonly listener: UserLocationListener,
  ) {}

  /** The control for the map; its events feed the filter. */
  createControl({ GeolocateControl }: Renderer): GeolocateControl {
    const control = new GeolocateControl({
      ...GEOLOCATE_OPTIONS,
      trackUserLocation: this.options.trackUserLocation,
    })
    control.on('trackuserlocationstart', () => this.beginAcquisition())
    control.on('geolocate', ({ coords, timestamp }) =>
      this.receive({
        lat: coords.latitude,
        lng: coords.longitude,
        accuracy: coords.accuracy,
        takenAt: timestamp || Date.now(),
      }),
    )
    control.on('error', (error) => this.receiveError(error))
    this.control = control
    return control
  }

  /** Asks for the position, after the person has allowed it. */
  async locate(): Promise<void> {
    if (!(await this.ensurePermission()) || this.isEnded) return
    this.later(isNativeApp() ? NATIVE_START_DELAY_MS : 0, () => {
      if (this.control) this.control.trigger()
      else void this.askDevice()
    })
  }

  /** The map is gone, the officer is not: from now on the device is asked directly. */
  goOnWithoutMap(): void {
    this.control = null
    this.beginAcquisition()
    void this.locate()
  }

  retry(): void {
    clearTimeout(this.acquisitionTimer)
    this.hasFirstFix = false
    this.filter.reset()
    this.change({ status: 'acquiring', error: null })
    logger.info('Retrying GPS acquisition')
    void this.locate()
  }

  end(): void {
    this.isEnded = true
    clearTimeout(this.acquisitionTimer)
    for (const timer of this.timers) clearTimeout(timer)
  }

  private beginAcquisition(): void {
    this.change({ status: 'acquiring' })
    clearTimeout(this.acquisitionTimer)
    this.acquisitionTimer = setTimeout(() => {
      if (this.hasFirstFix) return
      logger.warn('No GPS fix since tracking began')
      this.change({ status: 'timeout', error: 'GPS is taking too long. Please check location permissions.' })
    }, GPS_ACQUISITION_TIMEOUT_MS)
  }

  private receive(raw: RawFix): void {
    if (this.isEnded) return
    clearTimeout(this.acquisitionTimer)
    const verdict = this.filter.judge(raw)
    if (verdict.isAccepted) {
      if (verdict.isForced) logger.warn('Too many rejected positions, forcing update')
      this.accept(verdict.fix)
    } else if (verdict.reason === 'stale') {
      logger.warn(`Refused a position that is ${Math.round(verdict.ageMs / 1000)} s old`)
      this.change({ status: 'stale', error: 'Position is stale - refreshing...' })
      this.later(STALE_RETRY_MS, () => this.control?.trigger())
    } else {
      const { previous } = this.filter
      logger.warn(
        `Refused an impossible jump (${verdict.description}) from ${describe(previous)} to ${describe(raw)}:`,
        `${Math.round(verdict.distanceM)} m, refusal ${verdict.rejectionCount}`,
      )
    }
  }

  private accept(fix: GpsFix): void {
    const isWeak = fix.accuracy > this.options.minAccuracy && !this.options.isIndoorSite
    const isFirst = !this.hasFirstFix
    this.hasFirstFix = true
    this.change({
      status: isWeak ? 'weak_signal' : 'locked',
      location: fix,
      accuracy: fix.accuracy,
      error: null,
    })
    this.listener.onFix(fix, isFirst)
  }

  private receiveError(error: { code?: number; message?: string }): void {
    if (this.isEnded) return
    const status = error.code === undefined ? 'unavailable' : (STATUS_BY_CODE[error.code] ?? 'error')
    this.change({ status, error: error.message || 'Location unavailable' })
  }

  private async askDevice(): Promise<void> {
    try {
      const { latitude, longitude, accuracy, timestamp } = await getBestPosition()
      this.receive({ lat: latitude, lng: longitude, accuracy, takenAt: timestamp })
    } catch (error) {
      this.receiveError(error as { code?: number; message?: string })
    }
    if (!this.isEnded && this.options.trackUserLocation) {
      this.later(DEVICE_FIX_INTERVAL_MS, () => void this.askDevice())
    }
  }

  /** One dialog at a time: whoever comes meanwhile waits for its answer. */
  private async ensurePermission(): Promise<boolean> {
    this.permission ??= ensureLocationPermission(() => this.change({ status: 'acquiring', error: null }))
    try {
      const isGranted = await this.permission
      if (!isGranted) {
        this.permission = null
        this.change({ status: 'permission_denied', error: 'Location permission is required to acquire GPS.' })
      }
      return isGranted
    } catch (error) {
      this.permission = null
      logger.warn('Could not verify the location permission:', getErrorMessage(error))
      this.change({ status: 'error', error: 'Could not verify location permission. Please try again.' })
      return false
    }
  }

  private change(changes: Partial<GpsStatusUpdate>): void {
    if (this.isEnded) return
    this.state = { ...this.state, ...changes }
    this.listener.onChange(this.state)
  }

  private later(delayMs: number, run: () => void): void {
    const timer = setTimeout(() => {
      this.timers.delete(timer)
      run()
    }, delayMs)
    this.timers.add(timer)
  }
}

function describe(position: { lat: number; lng: number } | null): string {
  return position ? `${position.lat.toFixed(6)}, ${position.lng.toFixed(6)}` : 'nowhere'
}
