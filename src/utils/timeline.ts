/** The officer's timeline of a shift: what belongs to it, and how its sources become one list. */
import { MINUTE_MS } from '../config/constants'
import { type LogEntry, LogEntryType, PatrolLogAction } from '../types/log'
import { isChatEcho } from './chatEcho'

export const SHIFT_MARGIN_MS = 5 * MINUTE_MS

/** Pictures that lie in the entry itself and are known to this device alone. */
const INLINE_MEDIA = ['image', 'images', 'photoProof']

/** By time; lines of one moment in the order in which the assistant's chat has them. */
export function compareEntries(one: LogEntry, other: LogEntry): number {
  const [seq, otherSeq] = [one.metadata?.seq, other.metadata?.seq]
  const bySeq = typeof seq === 'number' && typeof otherSeq === 'number' ? seq - otherSeq : 0
  return one.timestamp - other.timestamp || bySeq || (one.id < other.id ? -1 : 1)
}

/**
 * Leaves out what was there before the patrol began: the patrol whose start entry belongs to `shiftStart`, since another
 * one may have ended just before.
 */
export function trimToPatrolStart(entries: LogEntry[], shiftStart?: number, marginMs = SHIFT_MARGIN_MS): LogEntry[] {
  if (!shiftStart) return entries
  const recent = entries.filter(({ timestamp }) => timestamp >= shiftStart - marginMs)
  const markers = recent.filter(isPatrolStart)
  const marker = markers.findLast(({ timestamp }) => timestamp <= shiftStart + SHIFT_MARGIN_MS) ?? markers[0]
  return marker ? recent.filter(({ timestamp }) => timestamp >= marker.timestamp) : recent
}

/**
 * One list of both, oldest first, where an added entry takes the place of its older state. Lines from the chat's history
 * that the timeline tells already stay out, whichever of the two came first.
 */
export function mergeTimeline(current: LogEntry[], added: LogEntry[]): LogEntry[] {
  const merged = new Map(current.map((entry) => [entry.id, entry]))
  for (const entry of added) merged.set(entry.id, withInlineMedia(entry, merged.get(entry.id)))
  const entries = [...merged.values()].sort(compareEntries)
  const told = entries.filter((entry) => !isHistoryLine(entry))
  return entries.filter((entry) => !isHistoryLine(entry) || !isChatEcho(entry, told))
}

/** The same list when it has all of them: tabs that tell each other their changes must come to rest. */
export function addUnknown(current: LogEntry[], added: LogEntry[]): LogEntry[] {
  const knownIds = new Set(current.map(({ id }) => id))
  const unknown = added.filter(({ id }) => !knownIds.has(id))
  return unknown.length > 0 ? mergeTimeline(current, unknown) : current
}

function isHistoryLine({ metadata }: LogEntry): boolean {
  return typeof metadata?.seq === 'number'
}

function withInlineMedia(entry: LogEntry, known: LogEntry | undefined): LogEntry {
  const inline = Object.entries(known?.metadata ?? {}).filter(([key]) => INLINE_MEDIA.includes(key))
  return inline.length > 0 ? { ...entry, metadata: { ...entry.metadata, ...Object.fromEntries(inline) } } : entry
}

function isPatrolStart({ type, content, metadata }: LogEntry): boolean {
  const isMarked = type === LogEntryType.SYSTEM && metadata?.action === PatrolLogAction.PATROL_START
  return isMarked || /^patrol started\b/i.test(content)
}
