/** The texts of a patrol walk. */
import { LogAudience, type LogEntry, LogEntryType } from '../types/log'
import type { PatrolWalk } from '../types/patrolEntry'
import { countOf } from './countOf'
import { cutText } from './cutText'

const MAX_EVENT_LENGTH = 120
const INSTRUCTION = `[SYSTEM: PATROL WALK SUMMARY REQUEST — DO NOT call create_shift_check_out, list_allowed_sites, or any other tools. The officer's shift is still active. This is only a patrol walk ending, not a shift ending. Simply summarize the events below.]

Summarize the following patrol walk events strictly into an OBSERVATION log format. Be concise. This is a patrol route summary only — the officer is NOT ending their shift. Events:`

export function selectWalkEvents(entries: LogEntry[]): PatrolWalk['eventDetails'] {
  return entries
    .filter((entry) => entry.type !== LogEntryType.SYSTEM && entry.type !== LogEntryType.PATROL_SUMMARY)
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

/** Clients read the answer: talk, and what the phone warns its officer of, are none of their business. */
function isForReaders({ type, audience }: LogEntry): boolean {
  return type !== LogEntryType.CHAT && !(type === LogEntryType.SYSTEM && audience === LogAudience.OFFICER)
}

export function buildWalkQuestion(entries: LogEntry[]): string {
  const lines = entries
    .filter(isForReaders)
    .map(({ timestamp, type, content }) => `${new Date(timestamp).toLocaleTimeString()}: [${type}] ${content}`)
  return [INSTRUCTION, ...lines].join('\n')
}

/** Minutes and seconds, "125:07". */
export function formatWalkTime(durationMs: number): string {
  const seconds = Math.max(0, Math.floor(durationMs / 1000))
  const pad = (number: number) => String(number).padStart(2, '0')
  return `${pad(Math.floor(seconds / 60))}:${pad(seconds % 60)}`
}
