import { createLogger } from '../../config/logger'
import { requestLocationPermission } from '../../services/positionService'
import type { GpsFix, GpsSignalState, GpsStatusUpdate } from '../../types/gps'
import { isNativeApp } from '../../utils/deviceDetection'
import { getErrorMessage } from '../../utils/errors'
import { GpsFixFilter, type RawFix } from '../../utils/gpsFixFilter'
import { DeviceLocation } from './deviceLocation'
import type { Renderer } from './loadRenderer'
import { LocationControl, type PositionError, type PositionListener, type PositionSource } from './locationControl'

const logger = createLogger('MapboxMap')

const GPS_ACQUISITION_TIMEOUT_MS = 30_000
const STALE_RETRY_MS = 500
/** The phone's permission dialog needs a moment to go away. */
const NATIVE_START_DELAY_MS = 250
const STATUS_BY_CODE: Record<number, GpsSignalState> = { 1: 'permission_denied', 2: 'unavailable', 3: 'timeout' }

const UNKNOWN_LOCATION: GpsStatusUpdate = { status: 'initializing', location: null, accuracy: null, error: null }

export interface FixGrading {
  /** Metres: a worse fix counts as a weak signal, but not indoors. */
  minAccuracy: number
  isIndoorSite: boolean
}

export interface UserLocationOptions extends FixGrading {
  trackUserLocation: boolean
}

export interface UserLocationListener {
  onChange(update: GpsStatusUpdate): void
  onFix(fix: GpsFix, isFirst: boolean): void
}

/**
 * Where the device is, graded for whoever must decide something by it. The fixes come from the map's own control;
 * when there is no map to ask, from the device.
 */
export class UserLocation implements PositionListener {
  private readonly filter = new GpsFixFilter()
  private readonly device: DeviceLocation
  private source: PositionSource | null = null
  private timer: ReturnType<typeof setTimeout> | undefined
  private acquisitionTimer: ReturnType<typeof setTimeout> | undefined
  private hasFirstFix = false
  private isEnded = false
  private permission: ReturnType<typeof requestLocationPermission> | null = null

  constructor(
    private options: UserLocationOptions,
    private readonly listener: UserLocationListener,
    private state = UNKNOWN_LOCATION,
  ) {
    this.device = new DeviceLocation(options.trackUserLocation, this)
  }

  createControl(renderer: Renderer): LocationControl {
    return new LocationControl(renderer, this.options.trackUserLocation, this)
  }

  /** From now on this source is asked; it replaces the one before. */
  follow(source: PositionSource): void {
    if (source === this.source) return
    this.source?.end()
    this.source = source
    void this.locate()
  }

  /** The map is gone, the officer is not. */
  goOnWithoutMap(): void {
    this.follow(this.device)
  }

  grade({ minAccuracy, isIndoorSite }: FixGrading): void {
    this.options = { ...this.options, minAccuracy, isIndoorSite }
    const { location } = this.state
    if (location && this.isLocated() && this.judgeSignal(location) !== this.state.status) {
      this.change({ status: this.judgeSignal(location) })
    }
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
    this.source?.end()
    clearTimeout(this.acquisitionTimer)
    clearTimeout(this.timer)
  }

  onStart(): void {
    // Whoever only brings the map back to their own position has one: nothing is being looked for.
    if (this.isEnded || (this.hasFirstFix && this.isLocated())) return
    this.change({ status: 'acquiring' })
    clearTimeout(this.acquisitionTimer)
    this.acquisitionTimer = setTimeout(() => {
      logger.warn('No GPS fix since tracking began')
      this.change({ status: 'timeout', error: 'GPS is taking too long. Please check location permissions.' })
    }, GPS_ACQUISITION_TIMEOUT_MS)
  }

  onFix(raw: RawFix): void {
    if (this.isEnded) return
    clearTimeout(this.acquisitionTimer)
    const { previous } = this.filter
    const verdict = this.filter.judge(raw)
    if (verdict.isAccepted) {
      if (verdict.isForced) logger.warn('Too many rejected positions, forcing update')
      this.accept(verdict.fix)
    } else if (verdict.reason === 'stale') {
      logger.warn(`Refused a position that is ${Math.round(verdict.ageMs / 1000)} s old`)
      this.change({ status: 'stale', error: 'Position is stale - refreshing...' })
      this.startLater(STALE_RETRY_MS)
    } else {
      logger.warn(
        `Refused an impossible jump (${verdict.description}) from ${describe(previous)} to ${describe(raw)}:`,
        `${Math.round(verdict.distanceM)} m, refusal ${verdict.rejectionCount}`,
      )
    }
  }

  onError({ code, message }: PositionError): void {
    if (this.isEnded) return
    const status = code === undefined ? 'unavailable' : (STATUS_BY_CODE[code] ?? 'error')
    this.change({ status, error: message || 'Location unavailable' })
  }

  private accept(fix: GpsFix): void {
    const isFirst = !this.hasFirstFix
    this.hasFirstFix = true
    this.change({ status: this.judgeSignal(fix), location: fix, accuracy: fix.accuracy, error: null })
    this.listener.onFix(fix, isFirst)
  }

  private judgeSignal({ accuracy }: GpsFix): GpsSignalState {
    return accuracy > this.options.minAccuracy && !this.options.isIndoorSite ? 'weak_signal' : 'locked'
  }

  private isLocated(): boolean {
    return this.state.status === 'locked' || this.state.status === 'weak_signal'
  }

  /** Asks for the position, after the person has allowed it. */
  private async locate(): Promise<void> {
    if ((await this.ensurePermission()) && !this.isEnded) this.startLater(isNativeApp() ? NATIVE_START_DELAY_MS : 0)
  }

  private startLater(delayMs: number): void {
    clearTimeout(this.timer)
    this.timer = setTimeout(() => this.source?.start(), delayMs)
  }

  /** One dialog at a time: whoever comes meanwhile waits for its answer. */
  private async ensurePermission(): Promise<boolean> {
    this.permission ??= requestLocationPermission(() => this.change({ status: 'acquiring', error: null }))
    try {
      const isGranted = (await this.permission) === 'granted'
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
}

function describe(position: { lat: number; lng: number } | null): string {
  return position ? `${position.lat.toFixed(6)}, ${position.lng.toFixed(6)}` : 'nowhere'
}
