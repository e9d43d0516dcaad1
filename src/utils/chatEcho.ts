import { type LogEntry, LogEntryType } from '../types/log'

const CHAT_ECHO_WINDOW_MS = 90_000
const SPOKEN_TYPES: LogEntryType[] = [LogEntryType.CHAT, LogEntryType.PATROL_SUMMARY]

/**
 * A line of the assistant's chat is stored twice: in the chat history, and in the timeline with its speaker's name
 * in front. True when `line`, from the history, is already told by one of `entries`.
 */
export function isChatEcho(line: Pick<LogEntry, 'content' | 'timestamp'>, entries: LogEntry[]): boolean {
  const text = line.content.trim()
  return entries.some((entry) => {
    if (!SPOKEN_TYPES.includes(entry.type)) return false
    if (Math.abs(entry.timestamp - line.timestamp) > CHAT_ECHO_WINDOW_MS) return false
    const told = entry.content.trim()
    return told === text || told.endsWith(`: ${text}`) || told.replace(/^AI:\s*/, '') === text
  })
}
