/** The texts of a patrol walk. */
import { type LogEntry, LogEntryType } from '../types/log'
import type { PatrolWalk } from '../types/patrolEntry'
import { countOf } from './countOf'
import { cutText } from './cutText'

const MAX_EVENT_LENGTH = 120

export function selectWalkEvents(entries: LogEntry[]): PatrolWalk['eventDetails'] {
  return entries
    .filter(({ type, metadata }) => type !== LogEntryType.SYSTEM || metadata?.isManualCheckIn === true)
    .filter(({ type }) => type !== LogEntryType.PATROL_SUMMARY)
    .filter((entry) => !isAnswer(entry))
    .map(({ type, content, timestamp }) => ({ type, content: cutText(content, MAX_EVENT_LENGTH), timestamp }))
}

/** What the assistant said is nothing that the officer has done. The chat's own history marks it by its role. */
function isAnswer({ type, content, metadata }: LogEntry): boolean {
  return type === LogEntryType.CHAT && (metadata?.role === 'assistant' || content.startsWith('AI:'))
}

/** The summary that needs no assistant. */
export function describeWalk(entries: LogEntry[]): string {
  const { length } = selectWalkEvents(entries)
  if (length === 0) return 'Patrol completed with no significant events reported.'
  return `Patrol completed. ${countOf(length, 'event')} logged during this route.`
}

/** Minutes and seconds, "125:07". */
export function formatWalkTime(durationMs: number): string {
  const seconds = Math.max(0, Math.floor(durationMs / 1000))
  const pad = (number: number) => String(number).padStart(2, '0')
  return `${pad(Math.floor(seconds / 60))}:${pad(seconds % 60)}`
}
