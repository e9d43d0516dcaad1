/** What time it is. Phones are wrong by hours, and what is recorded on them is proof and pay. */
import { readStoredJson } from './readStoredJson'

const STORAGE_KEY = 'tq_clock'
/** Answers take their time, and name theirs in whole seconds: a smaller error counts as none. */
const TOLERANCE_MS = 60_000

interface ClockState {
  /** How far the device's clock is ahead of the backend's. */
  errorMs: number
  /** The latest that the device's clock has shown. */
  latest: number
}

let state = readState()
let storedAt = state.latest

/**
 * The backend's time (ms), as far as this device can tell. It dates whatever is stored there, and is compared with what
 * was; `Date.now()` is for what stays on the device.
 */
export function readTime(): number {
  const deviceTime = Date.now()
  const isSetBack = deviceTime < state.latest - TOLERANCE_MS
  // Until the next answer time goes on from where it was.
  const errorMs = isSetBack ? state.errorMs + deviceTime - state.latest : state.errorMs
  state = { errorMs, latest: deviceTime }
  // A later start of the app compares its clock with this one.
  if (isSetBack || deviceTime > storedAt + TOLERANCE_MS) storeState()
  return deviceTime - errorMs
}

/** The backend's time for one that the device has just told, as that of a position. */
export function correctTime(deviceTime: number): number {
  const now = readTime()
  const time = deviceTime - state.errorMs
  // Satellites have a clock of their own, and some phones date a position to 1970.
  return Math.abs(now - time) < TOLERANCE_MS ? Math.min(time, now) : now
}

/** Every answer tells the time. `askedAt` is by the device's clock. */
export function noteBackendTime(answer: Response, askedAt: number): void {
  const time = Date.parse(answer.headers.get('Date') ?? '')
  const now = Date.now()
  // What was under way while the phone slept comes late.
  const isFresh = now >= askedAt && now - askedAt < TOLERANCE_MS
  if (Number.isNaN(time) || !isFresh) return
  const errorMs = now - time
  // Small changes are the line's: following them would mix up what was recorded within seconds.
  if (Math.abs(errorMs - state.errorMs) <= TOLERANCE_MS) return
  state = { errorMs: Math.abs(errorMs) > TOLERANCE_MS ? errorMs : 0, latest: now }
  storeState()
}

function readState(): ClockState {
  const { errorMs = 0, latest = 0 } = readStoredJson<Partial<ClockState>>(STORAGE_KEY, {})
  return [errorMs, latest].every(Number.isSafeInteger) ? { errorMs, latest } : { errorMs: 0, latest: 0 }
}

function storeState(): void {
  storedAt = state.latest
  try {
    localStorage.setItem(STORAGE_KEY, JSON.stringify(state))
  } catch {
    // A full device knows it until the app ends.
  }
}
