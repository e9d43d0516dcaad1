/** What officers dictated and could not be written down yet. */
import { createLogger } from '../config/logger'
import { STORAGE_KEYS } from '../config/storageKeys'
import { LogAudience, type LogEntry, LogEntryType } from '../types/log'
import { ValidationError } from '../utils/errors'
import { readDeviceSession } from './backend/deviceSession'
import { keepSending } from './offline/keepSending'
import { OfflineStore } from './offline/offlineStore'
import { keepLog } from './offlineLogService'

const logger = createLogger('WhisperRecorder')

/** Tells this page's watch that a note waits. */
export const NOTE_WAITING_EVENT = 'tq_note_waiting'

export interface UnwrittenNote {
  /** Also that of the entry: two pages may write it down. */
  id: string
  userId: string
  siteId: string
  shiftId: string
  recording: Blob
  /** When it was said (ms). */
  timestamp: number
}

/** Phones close apps without asking. */
export const noteStore = new OfflineStore<UnwrittenNote>('tq_unwritten_notes')

export async function readUnwrittenNotes(userId: string): Promise<UnwrittenNote[]> {
  let notes: UnwrittenNote[] = []
  await noteStore.read((records) => {
    notes = [...records.values()].flatMap(({ action }) => (action?.userId === userId ? action : []))
    void noteStore.forgetDone(records.values())
  })
  return notes
}

export function createNote(id: string, content: string, timestamp: number): LogEntry {
  const metadata = { isVoiceDictation: true }
  return { id, timestamp, type: LogEntryType.OBSERVATION, content, audience: LogAudience.OFFICER, metadata }
}

/** Writes down, for as long as the page lives, what was left by patrols that have ended. The running one does so itself. */
export function watchUnwrittenNotes(signal = new AbortController().signal): void {
  keepSending(writeDownLeftNotes, NOTE_WAITING_EVENT, signal)
}

/** False while one still waits. */
async function writeDownLeftNotes(): Promise<boolean> {
  const userId = (await readDeviceSession())?.user.id
  // Also while a sign-in that has run out cannot be renewed: whose notes to look for is known later.
  if (!userId) return false
  const notes = await readUnwrittenNotes(userId)
  const left = notes.filter(({ shiftId }) => shiftId !== localStorage.getItem(STORAGE_KEYS.SHIFT_ID))
  const areWritten = await Promise.all(left.map(writeDown))
  return left.length === notes.length && areWritten.every(Boolean)
}

async function writeDown(note: UnwrittenNote): Promise<boolean> {
  const { id, timestamp, userId, siteId, shiftId, recording } = note
  try {
    const { transcribeAudio } = await import('./transcriptionService')
    const text = await transcribeAudio(recording, recording.type)
    const entry = createNote(id, text, timestamp)
    const isKept =
      text === '' || (await keepLog({ ...entry, metadata: { ...entry.metadata, userId, siteId, shiftId } }))
    if (isKept) noteStore.put('done', note)
    return isKept
  } catch (error) {
    const isRefused = error instanceof ValidationError
    logger.warn(isRefused ? 'A dictated note was refused:' : 'A dictated note still waits:', error)
    if (isRefused) noteStore.put('done', note)
    return isRefused
  }
}
