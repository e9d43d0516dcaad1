/** How the sources of a shift's timeline become one list. */
import type { LogEntry } from '../types/log'
import { isChatEcho } from './chatEcho'

/** Pictures that lie in the entry itself and are known to this device alone. */
const INLINE_MEDIA = ['image', 'images', 'photoProof']

/** By time; lines of one moment in the order in which the assistant's chat has them. */
export function compareEntries(one: LogEntry, other: LogEntry): number {
  const [seq, otherSeq] = [one.metadata?.seq, other.metadata?.seq]
  const bySeq = typeof seq === 'number' && typeof otherSeq === 'number' ? seq - otherSeq : 0
  return one.timestamp - other.timestamp || bySeq || (one.id < other.id ? -1 : 1)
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
