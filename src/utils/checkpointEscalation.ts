import {
  CRITICAL_OVERDUE_MIN,
  DEFAULT_CHECKPOINT_CADENCE_MIN,
  MINUTE_MS,
  MISSED_SCAN_OVERDUE_MIN,
  SECURITY_BREACH_OVERDUE_MIN,
} from '../config/constants'
import type { Checkpoint } from '../types/site'

const EARLIEST_TIME = Date.UTC(2020)
/** A quarter of an hour after a round was due, the office looks for whoever has a sleeping phone. */
const FIRST_REMINDER_MIN = 5
/** Older than this, the reference is wrong, not the officer late. */
const MAX_OVERDUE_MIN = 10_080

type Watched = Pick<Checkpoint, 'lastScanned' | 'requiredCadenceMin' | 'knownSince'>

export interface CheckpointEscalation {
  level: 1 | 2 | 3
  minutesOverdue: number
  cadenceMinutes: number
  alertMessage: string
  shouldNotifyAdmin: boolean
}

/** The next level that an overdue checkpoint has reached; null when there is nothing new to say. */
export function computeCheckpointEscalation(
  checkpoint: Watched & Pick<Checkpoint, 'name'>,
  shiftStartTime: number,
  now: number,
  currentLevel: number,
  /** Why the administrators don't hear of it yet. */
  obstacle?: string,
): CheckpointEscalation | null {
  const { name } = checkpoint
  const cadenceMinutes = checkpoint.requiredCadenceMin || DEFAULT_CHECKPOINT_CADENCE_MIN
  const reference = findReference(checkpoint, shiftStartTime)
  if (reference === null) return null
  const minutesOverdue = Math.floor((now - reference) / MINUTE_MS - cadenceMinutes)
  if (minutesOverdue > MAX_OVERDUE_MIN) return null
  const common = { minutesOverdue, cadenceMinutes, shouldNotifyAdmin: false }
  if (minutesOverdue >= SECURITY_BREACH_OVERDUE_MIN) {
    const outlook = obstacle ? `Admin not notified yet: ${obstacle}.` : 'Admin notified.'
    const alertMessage = `SECURITY BREACH: Checkpoint ${name} overdue by ${minutesOverdue} minutes. ${outlook}`
    return currentLevel < 3 ? { ...common, level: 3, alertMessage, shouldNotifyAdmin: true } : null
  }
  if (minutesOverdue >= CRITICAL_OVERDUE_MIN) {
    const alertMessage = `CRITICAL: Checkpoint ${name} overdue by ${minutesOverdue} minutes. Please scan immediately.`
    return currentLevel < 2 ? { ...common, level: 2, alertMessage } : null
  }
  if (minutesOverdue < MISSED_SCAN_OVERDUE_MIN || currentLevel >= 1) return null
  const alertMessage = `MISSED SCAN: Checkpoint ${name} overdue by ${minutesOverdue} minutes (Required: every ${cadenceMinutes} min)`
  return { ...common, level: 1, alertMessage }
}

/** When the officer is to be warned next; null once the administrators hear of it. */
export function findNextWarning(checkpoint: Watched, shiftStartTime: number, currentLevel: number): number | null {
  const overdueMin = [FIRST_REMINDER_MIN, CRITICAL_OVERDUE_MIN][currentLevel]
  const reference = findReference(checkpoint, shiftStartTime)
  if (overdueMin === undefined || reference === null) return null
  return reference + ((checkpoint.requiredCadenceMin || DEFAULT_CHECKPOINT_CADENCE_MIN) + overdueMin) * MINUTE_MS
}

/** Whether the checkpoint was scanned in time, so that its next delay counts from the beginning. */
export function isWithinCadence(checkpoint: Watched, shiftStartTime: number, now: number): boolean {
  const cadenceMinutes = checkpoint.requiredCadenceMin || DEFAULT_CHECKPOINT_CADENCE_MIN
  const reference = findReference(checkpoint, shiftStartTime)
  return reference !== null && now - reference <= cadenceMinutes * MINUTE_MS
}

function findReference({ lastScanned = 0, knownSince = 0 }: Watched, shiftStartTime: number): number | null {
  const reference = Math.max(lastScanned > EARLIEST_TIME ? lastScanned : shiftStartTime, knownSince)
  return reference > EARLIEST_TIME ? reference : null
}
