import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { createLogger } from '../../config/logger'
import { keepSending } from '../../services/offline/keepSending'
import { recordEntry } from '../../services/patrolEntryService'
import { createNote, NOTE_WAITING_EVENT } from '../../services/unwrittenNotes'
import type { LogEntry } from '../../types/log'
import { ShiftEventType } from '../../types/shift'
import { readTime } from '../../utils/clock'
import { cutText } from '../../utils/cutText'
import { getErrorMessage } from '../../utils/errors'
import { type RecorderWork, useEntryRecorder } from './useEntryRecorder'
import { useWhisperRecorder } from './useWhisperRecorder'

const logger = createLogger('VoiceSession')

const MAX_EVENT_LENGTH = 120

/** Notes of the officer, dictated or typed. */
export function useVoiceSession(work: RecorderWork) {
  const { patrol, reportFate, tell } = useEntryRecorder(work)
  const recorder = useWhisperRecorder(patrol)
  const { isRecording, error, unwrittenNotes, unwrittenCount, recallNotes, cancelRecording } = recorder
  const writing = useRef<Promise<void>>(Promise.resolve())
  const retrying = useRef<Promise<void> | null>(null)
  const [statusText, setStatusText] = useState('')

  useEffect(() => cancelRecording, [cancelRecording])

  async function saveNote(entry: LogEntry): Promise<void> {
    const { content } = entry
    const event = {
      type: ShiftEventType.NOTE,
      content: content.length > MAX_EVENT_LENGTH ? `${cutText(content, MAX_EVENT_LENGTH - 3)}...` : content,
      metadata: { guardName: work.user.name, isVoice: true },
    }
    setStatusText('Saving Note...')
    work.addLog(entry)
    try {
      reportFate(await recordEntry(patrol, entry, event))
    } catch (failure) {
      tell('Failed to save note. Please try again.', { error: getErrorMessage(failure) })
      throw failure
    } finally {
      setStatusText('')
    }
  }

  /** Starts a dictation, or ends it and saves what was said. What goes wrong on the way stands in `error`. */
  async function toggleRecording(): Promise<void> {
    if (isRecording) {
      const id = crypto.randomUUID()
      writing.current = showProgress(write(() => recorder.stopRecording(id), id))
      await writing.current
      if (unwrittenNotes.current.length > 0) window.dispatchEvent(new Event(NOTE_WAITING_EVENT))
      return
    }
    await recorder.startRecording().catch((failure) => logger.warn('No dictation:', failure))
  }

  async function showProgress(work: Promise<void>): Promise<void> {
    setStatusText('Transcribing...')
    await work
    setStatusText('')
  }

  /** Another try for what could not be written down. */
  function writeWaitingNotes(): Promise<void> {
    const writeAll = async () => {
      for (const note of unwrittenNotes.current) await write(() => recorder.writeDown(note), note.id, note.timestamp)
    }
    retrying.current ??= writeAll().finally(() => {
      retrying.current = null
    })
    return retrying.current
  }

  const tryAgain = useEffectEvent(async () => {
    await writeWaitingNotes()
    return unwrittenNotes.current.length === 0
  })
  useEffect(() => {
    const page = new AbortController()
    void recallNotes().then(() => {
      // Nobody sees these tries: the officer may dictate meanwhile.
      if (!page.signal.aborted) keepSending(() => tryAgain(), NOTE_WAITING_EVENT, page.signal)
    })
    return () => page.abort()
  }, [recallNotes])

  /** Ends the dictation that is under way. Resolves to whether all that was said is written down. */
  async function finishNotes(): Promise<boolean> {
    if (isRecording) void toggleRecording()
    await writing.current
    await writeWaitingNotes()
    return unwrittenNotes.current.length === 0
  }

  /** The note bears the time at which it was said: on a weak line, its words may come minutes later. */
  async function write(readText: () => Promise<string>, id: string, saidAt = readTime()): Promise<void> {
    const text = await readText()
    // The words stay on the timeline also when they could not be saved: nobody has them in a form.
    if (text)
      await saveNote(createNote(id, text, saidAt)).catch((failure) =>
        logger.error('A dictated note was not saved:', failure),
      )
  }

  /** Rejects, after the officer was told, when the note could be kept nowhere; its form then stays open. */
  async function submitText(text: string): Promise<void> {
    if (!text.trim()) return
    const note = createNote(crypto.randomUUID(), text.trim(), readTime())
    try {
      await saveNote(note)
    } catch (failure) {
      work.removeLog(note.id)
      throw failure
    }
  }

  return {
    ...{ isRecording, isProcessing: statusText !== '', statusText, error, unwrittenCount },
    ...{ toggleRecording, submitText, finishNotes, retryNotes: () => showProgress(writeWaitingNotes()) },
  }
}
