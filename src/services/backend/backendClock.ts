/** How wrong this device's clock is, by the backend's answers. Entries recorded without a network are dated by it. */
import { readStoredJson } from '../../utils/readStoredJson'

const STORAGE_KEY = 'tq_clock'
/** Answers take their time, and name theirs in whole seconds. */
const TOLERANCE_MS = 60_000

interface ClockState {
  /** How far the device's clock is ahead. */
  errorMs: number
  /** The latest that the device's clock has shown since. */
  latest: number
}

let state = readStoredJson<ClockState | null>(STORAGE_KEY, null)

export function noteBackendTime(answer: Response): void {
  const time = Date.parse(answer.headers.get('Date') ?? '')
  if (Number.isNaN(time)) return
  const errorMs = Date.now() - time
  const isNews = Math.abs(errorMs - (state?.errorMs ?? 0)) > TOLERANCE_MS
  state = { errorMs: Math.abs(errorMs) > TOLERANCE_MS ? errorMs : 0, latest: Date.now() }
  if (isNews) storeState()
}

/** Of this moment; undefined when nobody knows, since the clock has been set back after the last answer. */
export function readClockError(): number | undefined {
  if (state && Date.now() < state.latest - TOLERANCE_MS) state = null
  if (state) state.latest = Date.now()
  storeState()
  return state?.errorMs
}

/**
 * When something happened by the backend's clock. It is told the clock's error of then; without one, that of now holds.
 * A clock that was behind all along has dated the shift itself too, and both must stay together.
 */
export function toBackendTime(recordedAt: number, errorMs: number | undefined): number {
  const presentErrorMs = state?.errorMs ?? 0
  return Math.min(
    recordedAt - (errorMs === undefined ? presentErrorMs : Math.max(0, errorMs)),
    Date.now() - presentErrorMs,
  )
}

function storeState(): void {
  try {
    localStorage.setItem(STORAGE_KEY, JSON.stringify(state))
  } catch {
    // A full device knows it until the app ends.
  }
}
