import type { GpsFix } from '../types/gps'

const STALE_POSITION_MS = 30_000
const CLOCK_TOLERANCE_MS = 2000
const INSTANT_JUMP_WINDOW_MS = 2000
const MAX_INSTANT_JUMP_M = 500
const MAX_SPEED_MPS = 50
const MAX_CONSECUTIVE_REJECTIONS = 5
const METRES_PER_DEGREE = 111_000

export interface RawFix {
  lat: number
  lng: number
  accuracy: number
  /** When the device took it (ms). */
  takenAt: number
}

export type FixVerdict =
  | { isAccepted: true; fix: GpsFix; isForced?: boolean }
  | { isAccepted: false; reason: 'stale'; ageMs: number }
  | { isAccepted: false; reason: 'jump'; description: string; distanceM: number; rejectionCount: number }

/**
 * Refuses fixes that are too old or that imply an impossible jump: one wild fix would move the officer's dot far
 * away. After four refusals in a row the next one counts, so that a real move is never locked out.
 */
export class GpsFixFilter {
  previous: GpsFix | null = null
  private rejectionCount = 0
  private lastStale: { takenAt: number; ageMs: number } | null = null

  judge({ takenAt, ...position }: RawFix, now = Date.now()): FixVerdict {
    const ageMs = now - takenAt
    if (ageMs > STALE_POSITION_MS && !this.isClockAhead(takenAt, ageMs))
      return { isAccepted: false, reason: 'stale', ageMs }
    const fix: GpsFix = { ...position, timestamp: now }
    const jump = this.previous && findJump(this.previous, fix)
    if (jump && ++this.rejectionCount < MAX_CONSECUTIVE_REJECTIONS) {
      return { isAccepted: false, reason: 'jump', ...jump, rejectionCount: this.rejectionCount }
    }
    this.previous = fix
    this.rejectionCount = 0
    return { isAccepted: true, fix, isForced: jump !== null }
  }

  reset(): void {
    this.previous = null
    this.rejectionCount = 0
  }

  /**
   * Satellites tell a fix's time, the phone that of its receipt. New fixes that all seem equally old come from a phone
   * whose clock runs ahead; a fix kept from earlier grows older each time it is delivered.
   */
  private isClockAhead(takenAt: number, ageMs: number): boolean {
    const last = this.lastStale
    this.lastStale = { takenAt, ageMs }
    return last !== null && takenAt > last.takenAt && Math.abs(ageMs - last.ageMs) < CLOCK_TOLERANCE_MS
  }
}

function findJump(from: GpsFix, to: GpsFix): { description: string; distanceM: number } | null {
  const gapMs = Math.abs(to.timestamp - from.timestamp)
  const straightM = Math.hypot(to.lat - from.lat, to.lng - from.lng) * METRES_PER_DEGREE
  const distanceM = Math.max(0, straightM - (from.accuracy || 0) - (to.accuracy || 0))
  if (gapMs < INSTANT_JUMP_WINDOW_MS) {
    return distanceM > MAX_INSTANT_JUMP_M ? { distanceM, description: `instant_jump_${Math.round(distanceM)}m` } : null
  }
  const speedMps = distanceM / (gapMs / 1000)
  return speedMps > MAX_SPEED_MPS ? { distanceM, description: `speed_${Math.round(speedMps)}mps` } : null
}
