import type { PermissionState } from '@capacitor/core'
import type { PermissionStatus } from '@capacitor/geolocation'
import { GPS_MAX_ACCURACY_M, HIGH_ACCURACY_POSITION_OPTIONS, LOW_ACCURACY_POSITION_OPTIONS } from '../config/constants'
import type { GeoPoint } from '../types/site'
import { correctTime } from '../utils/clock'
import { isNativeApp } from '../utils/deviceDetection'
import { toErrorObject } from '../utils/failureKind'
import { wait } from '../utils/wait'
import { withTimeout } from '../utils/withTimeout'

const MAX_ATTEMPTS = 3
const RETRY_AFTER_MS = 1000
/** Beyond the time that the device itself is given. */
const GRACE_MS = 5000
/** By then, whoever has gone on may be elsewhere. */
const SOON_MS = 30_000

/** How browsers number the phone's failures: permission denied, timeout, and all others. */
const BROWSER_CODES: Record<string, number> = { 'OS-PLUG-GLOC-0003': 1, 'OS-PLUG-GLOC-0010': 3 }
const POSITION_UNAVAILABLE = 2
const LOCATION_OFF = 'OS-PLUG-GLOC-0007'

export interface DeviceFix {
  latitude: number
  longitude: number
  /** Metres. */
  accuracy: number
  /** When the device took it, by the backend's time (ms). */
  timestamp: number
}

interface PlatformFix {
  coords: Omit<DeviceFix, 'timestamp'>
  timestamp: number
}

/** The device knows its place by a network address at best; `fix` tells how roughly. */
export class CoarsePositionError extends Error {
  constructor(readonly fix: DeviceFix) {
    super('Unable to get accurate GPS position - only IP-based location available')
  }
}

/** One fix at once, for somebody who waits beside the button. A network address is no place to stand. */
export async function getCurrentFix(options: Required<PositionOptions>): Promise<DeviceFix> {
  requireGeolocation()
  const fix = await requestPosition(options)
  if (fix.accuracy >= GPS_MAX_ACCURACY_M) throw new CoarsePositionError(fix)
  return fix
}

/** One usable fix. After an error of the platform a coarser one will do; a fix by network address never does. */
export async function getBestPosition(): Promise<DeviceFix> {
  requireGeolocation()
  let options = HIGH_ACCURACY_POSITION_OPTIONS
  let lastError: unknown
  for (let attempt = 0; attempt < MAX_ATTEMPTS; attempt++) {
    if (attempt > 0) await wait(RETRY_AFTER_MS)
    try {
      const fix = await requestPosition(options)
      if (fix.accuracy < GPS_MAX_ACCURACY_M) return fix
      lastError = new CoarsePositionError(fix)
      options = HIGH_ACCURACY_POSITION_OPTIONS
    } catch (error) {
      lastError = error
      options = LOW_ACCURACY_POSITION_OPTIONS
    }
  }
  throw lastError
}

function requireGeolocation(): void {
  if (!isNativeApp() && !navigator.geolocation) throw new Error('Geolocation is not supported')
}

async function requestPosition(options: Required<PositionOptions>): Promise<DeviceFix> {
  const answer: Promise<PlatformFix> = isNativeApp()
    ? askPhone(options)
    : new Promise<GeolocationPosition>((done, fail) => navigator.geolocation.getCurrentPosition(done, fail, options))
  // Some devices forget a request, as when the app was in the background meanwhile.
  const { coords, timestamp } = await withTimeout(answer, options.timeout + GRACE_MS, 'The device does not answer')
  const { latitude, longitude, accuracy } = coords
  return { latitude, longitude, accuracy, timestamp: correctTime(timestamp) }
}

async function askPhone(options: PositionOptions): Promise<PlatformFix> {
  const { Geolocation } = await loadPlugin()
  return Geolocation.getCurrentPosition(options).catch(({ code, message }) => {
    throw Object.assign(new Error(message), { code: BROWSER_CODES[code] ?? POSITION_UNAVAILABLE })
  })
}

/** The phone's word on the app's use of its position; `onAsk` is called before the person is asked. */
export async function requestLocationPermission(onAsk?: () => void): Promise<PermissionState> {
  if (!isNativeApp()) return 'granted'
  const { Geolocation } = await loadPlugin()
  try {
    const known = readState(await Geolocation.checkPermissions())
    if (known === 'granted') return known
    onAsk?.()
    return readState(await Geolocation.requestPermissions())
  } catch (error) {
    if (toErrorObject(error).code !== LOCATION_OFF) throw error
    // The phone tells no permission then, and offers to switch it on only to whoever asks for a position.
    await requestPosition(LOW_ACCURACY_POSITION_OPTIONS).catch(() => {})
    return 'granted'
  }
}

/** A rough position is better than none: people may allow that alone. */
function readState({ location, coarseLocation }: PermissionStatus): PermissionState {
  return coarseLocation === 'granted' ? 'granted' : location
}

/** The module, not the plugin: a promise would take the plugin for another promise and never settle. */
function loadPlugin() {
  return import('@capacitor/geolocation')
}

/** For what is already recorded: whoever was faster than the position may be away from the site. */
export async function findPlaceSoon(): Promise<GeoPoint> {
  const { latitude: lat, longitude: lng, accuracy, timestamp } = await withTimeout(getBestPosition(), SOON_MS)
  return { lat, lng, accuracy, timestamp }
}
