import { ShiftStatus } from '../types/shift'
import { readAnswer } from './backend/backendAnswers'
import { watchTable } from './backend/tableChanges'
import { requireBackendClient } from './backendClient'

export const DEFAULT_SOFT_LIMIT_MIN = 480
export const DEFAULT_HARD_LIMIT_MIN = 720

/** What the server alone decides about a running shift. */
export interface ShiftLock {
  isLocked: boolean
  /** Milliseconds. */
  lockedAt: number | null
  lockedReason: string | null
  /** End of an extension (ms). */
  overrideUntil: number | null
}

interface ShiftRow {
  status: ShiftStatus
  locked_at: string | null
  locked_reason: string | null
  override_until: string | null
}

interface LimitedShiftRow extends ShiftRow {
  soft_limit_minutes: number | null
  hard_limit_minutes: number | null
  organizations: { default_soft_limit_minutes: number | null; default_hard_limit_minutes: number | null } | null
}

/** The shift's own limits, else those of the agency; null when it is over. */
export async function fetchShiftLimits(shiftId: string) {
  const shift = await readAnswer<LimitedShiftRow | null>(
    requireBackendClient()
      .from('shifts')
      .select(
        'status, locked_at, locked_reason, override_until, soft_limit_minutes, hard_limit_minutes, organizations(default_soft_limit_minutes, default_hard_limit_minutes)',
      )
      .eq('id', shiftId)
      .neq('status', ShiftStatus.COMPLETED)
      .maybeSingle(),
  )
  if (!shift) return null
  const agency = shift.organizations
  return {
    ...readLock(shift),
    softLimitMinutes: shift.soft_limit_minutes ?? agency?.default_soft_limit_minutes ?? DEFAULT_SOFT_LIMIT_MIN,
    hardLimitMinutes: shift.hard_limit_minutes ?? agency?.default_hard_limit_minutes ?? DEFAULT_HARD_LIMIT_MIN,
  }
}

/** Follows locks and extensions; null after a break in the connection, when they have to be read again. */
export function watchShiftLock(userId: string, onChange: (lock: ShiftLock | null) => void): () => void {
  return watchTable<ShiftRow & Record<string, unknown>>({
    channelName: `shift_limits:${userId}`,
    table: 'shifts',
    filter: `user_id=eq.${userId}`,
    onChange(change) {
      if (!change) onChange(null)
      else if (change.eventType === 'UPDATE' && change.new.status !== ShiftStatus.COMPLETED) {
        onChange(readLock(change.new))
      }
    },
  })
}

function readLock({ status, locked_at, locked_reason, override_until }: ShiftRow): ShiftLock {
  const isLocked = status === ShiftStatus.LOCKED
  return {
    isLocked,
    lockedAt: isLocked && locked_at ? Date.parse(locked_at) : null,
    lockedReason: isLocked ? locked_reason : null,
    overrideUntil: override_until ? Date.parse(override_until) : null,
  }
}
