/*
 * Turns one optional input into two forms: a plain object for the assistant, and a short text for
 * the officer when it cannot answer. Parts of the input may be missing, so both fill gaps with
 * defaults or leave them out. Both take elapsed minutes from minutesSince and so agree on the
 * length of the shift. Nothing is stored between calls.
 */
import { MINUTE_MS } from '../config/constants'
import type { GuardAgentInput } from '../types/agent'
import { readTime } from './clock'
import { cutText } from './cutText'

/**
 * Taken from the end of the list as it comes, without sorting, so the caller's order decides which
 * entries are told.
 */
const MAX_RECENT_LOGS = 6
/**
 * The dots count towards it: a longer text is cut to 177 and "..." is added.
 */
const MAX_LOG_LENGTH = 180
const CHECK_IN_SOON_MIN = 15

/** What the officer's assistant is told of the officer's situation. */
export function buildGuardAgentContext(input?: GuardAgentInput | null) {
  if (!input) return { available: false }
  const { site, shift, checkpoints, checkIn, guardName, recentLogs = [] } = input
  // These defaults replace only undefined. A total of 0 also keeps the percentage from dividing by
  // zero.
  const { total = 0, completed = 0, pending = 0, overdue = 0, nextDueCheckpoint } = checkpoints ?? {}
  return {
    available: true,
    site: {
      id: site?.id,
      name: site?.name || 'Unknown Site',
      address: site?.address,
      clientName: site?.clientName,
      instructions: site?.instructions,
      contactName: site?.contactName,
      contactPhone: site?.contactPhone,
      geofenceRadius: site?.geofenceRadius,
      location: site?.location,
    },
    shift: {
      startTime: shift?.startTime,
      durationMinutes: minutesSince(shift?.startTime),
      status: shift?.status || 'active',
    },
    checkpoints: {
      total,
      completed,
      pending,
      overdue,
      completionPercent: total > 0 ? Math.round((completed / total) * 100) : 0,
      nextDue: nextDueCheckpoint,
    },
    checkIn: {
      lastCheckIn: checkIn?.lastCheckIn,
      nextDue: checkIn?.nextCheckInDue,
      minutesUntilDue: checkIn?.minutesUntilDue,
      isOverdue: checkIn?.isOverdue ?? false,
    },
    guardName,
    recentLogs: recentLogs.slice(-MAX_RECENT_LOGS).map(({ type, timestamp, content }) => ({
      type,
      timestamp,
      content: content.length > MAX_LOG_LENGTH ? `${cutText(content, MAX_LOG_LENGTH - 3)}...` : content,
    })),
  }
}

/** What the officer reads when no assistant can be reached. */
export function buildOfflineAgentReply(input?: GuardAgentInput | null): string {
  const time = new Date().toLocaleTimeString([], { hour: '2-digit', minute: '2-digit' })
  // False means there is no network; true does not prove that the server can be reached, hence the
  // other wording.
  const isOffline = !navigator.onLine
  // The status line opens with the site's name, so without one only the advice is given.
  if (!input?.site?.name) {
    return isOffline
      ? `[${time}] I'm operating in offline mode. Please use the app buttons for scanning checkpoints or reporting incidents.`
      : `[${time}] I'm having trouble connecting to the server. Please check your connection and try again.`
  }
  const advice = isOffline
    ? "I'm operating in offline mode. Use the app buttons for scanning checkpoints or reporting incidents."
    : "I'm having trouble connecting. Your logs are still being saved locally."
  return `[${time}] ${describeStatus(input).join(' · ')}\n\n${advice}`
}

function describeStatus({ site, shift, checkpoints, checkIn }: GuardAgentInput): string[] {
  const { total = 0, completed = 0 } = checkpoints ?? {}
  const minutesUntilDue = checkIn?.minutesUntilDue
  const parts = [`At ${site?.name}`]
  if (shift?.startTime) parts.push(describeDuration(minutesSince(shift.startTime)))
  // Without checkpoints the check-in is left out too, even an overdue one.
  if (total === 0) return parts
  parts.push(`${completed}/${total} checkpoints scanned`)
  // Overdue comes first, so that no minutes are told beside it. Otherwise 15 minutes left are
  // mentioned and 16 are not.
  if (checkIn?.isOverdue) parts.push('CHECK-IN OVERDUE')
  else if (typeof minutesUntilDue === 'number' && minutesUntilDue <= CHECK_IN_SOON_MIN) {
    parts.push(`Check-in due in ${minutesUntilDue} minutes`)
  }
  return parts
}

function describeDuration(minutes: number): string {
  // 125 minutes become "2h 05m", 45 stay "45 minutes".
  const hours = Math.floor(minutes / 60)
  if (hours < 1) return `${minutes} minutes into your shift`
  return `${hours}h ${String(minutes % 60).padStart(2, '0')}m into your shift`
}

function minutesSince(time: number | undefined): number {
  // A missing start and a start of 0 both count as no time passed; begun minutes are dropped.
  return time ? Math.floor((readTime() - time) / MINUTE_MS) : 0
}
