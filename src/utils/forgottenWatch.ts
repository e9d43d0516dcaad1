import { DEFAULT_CHECKPOINT_CADENCE_MIN, HOUR_MS, MINUTE_MS, SHIFT_EXTENSION_MIN } from '../config/constants'
import { type LogEntry, LogEntryType } from '../types/log'
import type { Checkpoint, GeoPoint } from '../types/site'

const SILENCE_MS = 2 * HOUR_MS
/** Whoever has slept since may still write down what happened in the night. */
export const NIGHT_MS = 6 * HOUR_MS
/** So long after the lock, whoever reports something at the end of a quiet night still waits for the relief. */
const RELIEF_MS = 4 * HOUR_MS
const PAUSE_MS = 4 * HOUR_MS
/** What the phone records once the app is open tells nothing of the hours before. */
const RETURN_MS = HOUR_MS / 2
const WORK: LogEntryType[] = [LogEntryType.SCAN, LogEntryType.INCIDENT, LogEntryType.OBSERVATION, LogEntryType.IMAGE]

interface LockedShift {
  shiftStartTime: number
  /** When the shift was locked for its length; null while it is not. */
  lockedAt: number | null
  /** The end of the time by which the officer has extended the shift. */
  overrideUntil: number | null
  logs: LogEntry[]
  path: GeoPoint[]
}

/**
 * The last sign of an officer who went home without ending the watch; null while somebody may still be at work. All but work
 * that came after the lock tells only that the app was opened again.
 */
export function findForgottenEnd(
  { shiftStartTime, lockedAt, overrideUntil, logs, path }: LockedShift,
  now: number,
): number | null {
  if (lockedAt === null) return null
  const extendedAt = overrideUntil ? overrideUntil - SHIFT_EXTENSION_MIN * MINUTE_MS : 0
  const signs = [extendedAt, ...[...logs.filter(isOfOfficer), ...path].map(({ timestamp }) => timestamp)]
  const lastEarly = Math.max(shiftStartTime, ...signs.filter((time) => time <= lockedAt))
  const work = logs.filter(({ type }) => WORK.includes(type)).map(({ timestamp }) => timestamp)
  const lastSign = work
    .sort((one, other) => one - other)
    .filter((time) => time > lastEarly)
    .reduce((last, time) => (time - last < NIGHT_MS || time - lockedAt < RELIEF_MS ? time : last), lastEarly)
  return now - Math.max(lastSign, overrideUntil ?? 0) >= SILENCE_MS ? lastSign : null
}

interface VisitedSite {
  checkpoints: Pick<Checkpoint, 'requiredCadenceMin'>[]
}

/**
 * Since when a watch had no sign of its officer, who has opened the app again only now; null where there was no such pause. That
 * was a quiet gate with the phone in a pocket, or a visit that nobody ended.
 */
export function findLongPause(
  { shiftStartTime, logs, path, checkpoints }: Pick<LockedShift, 'shiftStartTime' | 'logs' | 'path'> & VisitedSite,
  now: number,
): number | null {
  // Behind a desk without rounds there is nothing to record, nor before the next round is due.
  const cadences = checkpoints.map((one) => one.requiredCadenceMin || DEFAULT_CHECKPOINT_CADENCE_MIN)
  const dueMs = Math.min(...cadences) * MINUTE_MS + RETURN_MS
  const earlier = [...logs.filter(isOfOfficer), ...path].filter(({ timestamp }) => timestamp < now - RETURN_MS)
  const lastSign = Math.max(shiftStartTime, ...earlier.map(({ timestamp }) => timestamp))
  return now - lastSign >= Math.max(PAUSE_MS, dueMs) ? lastSign : null
}

/** The phone itself warns of overdue checkpoints, in an empty pocket too. */
function isOfOfficer({ type, location, metadata }: LogEntry): boolean {
  return type !== LogEntryType.SYSTEM || location !== undefined || metadata?.action !== undefined
}
