import { useCallback, useRef, useState } from 'react'
import { createLogger } from '../../config/logger'
import { noteStore, readUnwrittenNotes, type UnwrittenNote } from '../../services/unwrittenNotes'
import type { PatrolReference } from '../../types/patrolEntry'
import { readTime } from '../../utils/clock'
import { ValidationError } from '../../utils/errors'
import { useBriefState } from '../useBriefState'

const logger = createLogger('WhisperRecorder')

const MICROPHONE: MediaStreamConstraints = {
  audio: { echoCancellation: true, noiseSuppression: true, sampleRate: 16_000 },
}
const CHUNK_MS = 100
const SHORTEST_RECORDING_MS = 500
/** Later the reason may be gone: a network is back, a microphone free. */
const ERROR_MS = 10_000

interface Recording {
  recorder: MediaRecorder
  stream: MediaStream
  chunks: Blob[]
  startedAt: number
}

/** The microphone, and what was said into it. */
export function useWhisperRecorder({ userId, siteId, shiftId }: PatrolReference) {
  const [isRecording, setIsRecording] = useState(false)
  const [isTranscribing, setIsTranscribing] = useState(false)
  const [transcript, setTranscript] = useState('')
  const unwrittenNotes = useRef<UnwrittenNote[]>([])
  const [unwrittenCount, setUnwrittenCount] = useState(0)
  const [error, setError] = useBriefState<string>(ERROR_MS)
  const running = useRef<Recording | null>(null)
  const [openedAt] = useState(readTime)
  /** The person may stop, or leave, before the microphone is open. */
  const newestStart = useRef(0)

  /** Rejects with a text for the officer. */
  const startRecording = useCallback(async (): Promise<void> => {
    if (running.current) {
      logger.warn('Already recording')
      return
    }
    setError(null)
    const start = ++newestStart.current
    let stream: MediaStream | undefined
    try {
      stream = await navigator.mediaDevices.getUserMedia(MICROPHONE)
      if (start !== newestStart.current) {
        release(stream)
        return
      }
      running.current = openRecorder(stream)
      setIsRecording(true)
    } catch (failure) {
      if (stream) release(stream)
      const message = microphoneErrorMessage(failure)
      setError(message)
      throw new Error(message)
    }
  }, [setError])

  /** Resolves to the text, or to "" with the reason in `error`; a note that nobody could write down stays. */
  const writeDown = useCallback(
    async (note: UnwrittenNote): Promise<string> => {
      setIsTranscribing(true)
      // The app may be closed before the answer comes.
      noteStore.put('queue', note)
      const keepIf = (isUnwritten: boolean) => {
        const others = unwrittenNotes.current.filter((other) => other !== note)
        unwrittenNotes.current = isUnwritten ? [...others, note] : others
        if (!isUnwritten) noteStore.put('done', note)
        setUnwrittenCount(unwrittenNotes.current.length)
      }
      try {
        const { transcribeAudio } = await import('../../services/transcriptionService')
        const text = await transcribeAudio(note.recording, note.recording.type)
        keepIf(false)
        setTranscript(text)
        setError(text ? null : "Didn't catch that. Please try again or type your message.")
        return text
      } catch (failure) {
        keepIf(!(failure instanceof ValidationError))
        setError(microphoneErrorMessage(failure))
        return ''
      } finally {
        setIsTranscribing(false)
      }
    },
    [setError],
  )

  /** What an earlier page of this shift has left. */
  const recallNotes = useCallback(async (): Promise<void> => {
    const notes = await readUnwrittenNotes(userId)
    unwrittenNotes.current = notes.filter((note) => note.shiftId === shiftId && note.timestamp < openedAt)
    setUnwrittenCount(unwrittenNotes.current.length)
  }, [userId, shiftId, openedAt])

  /** The same for what is being said. */
  const stopRecording = useCallback(
    async (id: string): Promise<string> => {
      const recording = running.current
      running.current = null
      newestStart.current++
      if (!recording) {
        logger.warn('Not recording')
        return ''
      }
      const durationMs = Date.now() - recording.startedAt
      setIsRecording(false)
      await stop(recording)
      try {
        if (durationMs < SHORTEST_RECORDING_MS) throw new Error('Recording too short. Please hold longer.')
        if (recording.chunks.length === 0) throw new Error('No audio captured. Please try again.')
      } catch (failure) {
        setError(microphoneErrorMessage(failure))
        return ''
      }
      const type = recording.recorder.mimeType || 'audio/webm'
      const note = { id, userId, siteId, shiftId, timestamp: readTime() }
      return writeDown({ ...note, recording: new Blob(recording.chunks, { type }) })
    },
    [userId, siteId, shiftId, setError, writeDown],
  )

  const cancelRecording = useCallback((): void => {
    newestStart.current++
    if (running.current) void stop(running.current)
    running.current = null
    setIsRecording(false)
  }, [])

  return {
    ...{ isRecording, isTranscribing, transcript, error, unwrittenNotes, unwrittenCount },
    ...{ startRecording, stopRecording, writeDown, recallNotes, cancelRecording },
  }
}

export function microphoneErrorMessage(error: unknown): string {
  if (!(error instanceof Error)) return 'Failed to access microphone'
  // Browsers say it in the name, each with a message of its own.
  const text = `${error.name} ${error.message}`.toLowerCase()
  const has = (...words: string[]) => words.some((word) => text.includes(word))
  if (has('permission', 'notallowed')) return 'Microphone access denied. Please allow microphone permission.'
  if (has('notfound', 'device')) return 'No microphone found. Please connect a microphone.'
  if (has('notreadable', 'hardware')) return 'Microphone is in use by another app.'
  return error.message
}

function openRecorder(stream: MediaStream): Recording {
  const type = ['audio/webm;codecs=opus', 'audio/webm'].find((known) => MediaRecorder.isTypeSupported(known))
  const recorder = new MediaRecorder(stream, { mimeType: type ?? 'audio/mp4' })
  const chunks: Blob[] = []
  recorder.addEventListener('dataavailable', ({ data }) => {
    if (data.size > 0) chunks.push(data)
  })
  recorder.start(CHUNK_MS)
  return { recorder, stream, chunks, startedAt: Date.now() }
}

async function stop({ recorder, stream }: Recording): Promise<void> {
  // A microphone that was pulled out has ended the recorder already.
  if (recorder.state !== 'inactive') {
    const stopped = new Promise((done) => recorder.addEventListener('stop', done, { once: true }))
    recorder.stop()
    await stopped
  }
  release(stream)
}

function release(stream: MediaStream): void {
  for (const track of stream.getTracks()) track.stop()
}
