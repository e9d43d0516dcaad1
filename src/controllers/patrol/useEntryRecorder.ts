import { createLogger } from '../../config/logger'
import { useToast } from '../../providers/ToastProvider'
import { recordEntry } from '../../services/patrolEntryService'
import { LogAudience, type LogEntry, LogEntryType } from '../../types/log'
import type { EntryEvent, EntryFate, PatrolReference } from '../../types/patrolEntry'
import { readTime } from '../../utils/clock'
import { getErrorMessage } from '../../utils/errors'
import { isContentFreeAiMessage } from '../../utils/formatters'
import type { PatrolWork } from './patrolWork'

const logger = createLogger('GuardView')

export type RecorderWork = Pick<PatrolWork, 'user' | 'site' | 'shiftId' | 'addLog' | 'removeLog'>

/** How all that an officer records gets onto the timeline, and how the officer hears what became of it. */
export function useEntryRecorder({ user, site, shiftId, addLog, removeLog }: RecorderWork) {
  const toast = useToast()
  const patrol: PatrolReference = { userId: user.id, siteId: site.id, organizationId: user.organizationId, shiftId }

  function reportFate(fate: EntryFate): void {
    if (fate !== 'signedOut') return
    toast.warning('Session Expired', 'Your work is saved on this device. Sign in to send it.')
  }

  /** Shows the entry while `store` works. Rejects, after the officer was told, when it could be kept nowhere. */
  async function keep(shown: LogEntry, store: () => Promise<EntryFate>): Promise<EntryFate> {
    addLog(shown)
    try {
      const fate = await store()
      reportFate(fate)
      return fate
    } catch (error) {
      removeLog(shown.id)
      toast.error('Not Saved', getErrorMessage(error))
      throw error
    }
  }

  /** `shown` differs from the entry where this device has more than the row: pictures. */
  function record(entry: LogEntry, event?: EntryEvent, shown = entry): Promise<EntryFate> {
    return keep(shown, () => recordEntry(patrol, entry, event))
  }

  /** A message to the officer: on the timeline, which may hide it, and on screen. */
  function tell(text: string, metadata?: Record<string, unknown>): void {
    addLog({ ...createEntry(LogEntryType.SYSTEM, text), metadata, audience: LogAudience.OFFICER })
    toast.error(text)
  }

  /** Puts a line of the chat onto the timeline; one that is lost costs the officer no work. */
  async function recordChat(content: string, location?: LogEntry['location']): Promise<void> {
    // The assistant marks what is important; timelines and feeds show plain text.
    const entry = { ...createEntry(LogEntryType.CHAT, content.replaceAll('**', '')), location }
    addLog(entry)
    await recordEntry(patrol, entry).catch((error) => logger.error('Failed to write a chat line:', error))
  }

  return { patrol, keep, record, reportFate, tell, recordChat }
}

export function createEntry(type: LogEntryType, content: string, timestamp = readTime()): LogEntry {
  return { id: crypto.randomUUID(), timestamp, type, content }
}

/** What the assistant has to say about the officer's work; null for an answer made on the device, or without content. */
export async function askForComment(
  askPatrolAgent: PatrolWork['askPatrolAgent'],
  question: string,
): Promise<string | null> {
  const { response, mode } = await askPatrolAgent(question)
  return mode === 'local' || isContentFreeAiMessage(response) ? null : response
}
