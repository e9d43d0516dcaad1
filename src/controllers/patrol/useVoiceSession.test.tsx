import 'fake-indexeddb/auto'
import { act, cleanup, renderHook } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { ToastProvider } from '../../providers/ToastProvider'
import { holdAnswers, interceptRequests, signIn } from '../../testing/backend'
import type { LogEntry } from '../../types/log'
import type { Site } from '../../types/site'
import type { User } from '../../types/user'
import { wait } from '../../utils/wait'
import { useVoiceSession } from './useVoiceSession'

const openTracks = new Set<object>()
let logs: LogEntry[]
let user: User

/** A microphone that hears something at once. */
class Recorder extends EventTarget {
  static isTypeSupported = () => true
  state = 'recording'
  mimeType = 'audio/webm;codecs=opus'
  start = () => void this.dispatchEvent(Object.assign(new Event('dataavailable'), { data: new Blob(['speech']) }))
  stop = () => void queueMicrotask(() => this.dispatchEvent(new Event('stop')))
}

beforeEach(async () => {
  logs = []
  user = { id: (await signIn('officer')).id, name: 'Marcus Webb', role: 'GUARD' }
  vi.stubGlobal('MediaRecorder', Recorder)
  const getUserMedia = async () => {
    const track = { stop: () => void openTracks.delete(track) }
    openTracks.add(track)
    return { getTracks: () => [track] }
  }
  vi.stubGlobal('navigator', Object.assign(Object.create(navigator), { mediaDevices: { getUserMedia } }))
})

afterEach(() => {
  cleanup()
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

function openSession(shiftId: string = crypto.randomUUID()) {
  const addLog = (entry: LogEntry) => void logs.push(entry)
  const work = { user, site: {} as Site, shiftId, addLog, removeLog: () => {} }
  return renderHook(() => useVoiceSession(work), { wrapper: ToastProvider }).result
}

async function dictate(session: ReturnType<typeof openSession>, durationMs: number) {
  await act(() => session.current.toggleRecording())
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + durationMs })
  await act(() => session.current.toggleRecording())
}

it('saves what was said and when, and lets the microphone go', async () => {
  let saidAt = 0
  interceptRequests(({ url }) => {
    if (!url.pathname.endsWith('whisper-transcribe')) return
    saidAt = Date.now()
    vi.setSystemTime(saidAt + 50_000)
  })
  const session = openSession()
  await dictate(session, 2000)
  const content = 'All doors on the ground floor are locked.'
  expect(logs).toMatchObject([{ type: 'OBSERVATION', content, timestamp: saidAt }])
  expect(session.current).toMatchObject({ isRecording: false, isProcessing: false, error: null })
  expect(openTracks.size).toBe(0)
})

it.each([
  ['Recording too short. Please hold longer.', 400, undefined],
  ["Didn't catch that. Please try again or type your message.", 2000, () => Response.json({ text: '' })],
  ['Too many requests. Please wait a moment.', 2000, () => new Response('', { status: 429 })],
])('shows "%s" beside the microphone alone', async (error, durationMs, answer) => {
  interceptRequests(({ url }) => (url.pathname.endsWith('whisper-transcribe') ? answer?.() : undefined))
  const session = openSession()
  await dictate(session, durationMs)
  expect(session.current).toMatchObject({ error, isProcessing: false })
  expect(logs).toEqual([])
})

it('keeps what was said while there is no network, and writes it down later with its time', async () => {
  interceptRequests(() => 'cut')
  const session = openSession()
  await dictate(session, 2000)
  const saidAt = Date.now()
  expect(session.current.unwrittenCount).toBe(1)
  expect(await session.current.finishNotes()).toBe(false)
  interceptRequests(null)
  vi.setSystemTime(saidAt + 50_000)
  await act(async () => expect(await session.current.finishNotes()).toBe(true))
  expect(session.current.unwrittenCount).toBe(0)
  expect(logs).toMatchObject([{ type: 'OBSERVATION', timestamp: expect.closeTo(saidAt, -3) }])
})

it.each([
  ['after a failed try', 'cut'],
  ['in the middle of it', 'hang'],
] as const)('writes down by itself what the app was closed over %s', async (_, fate) => {
  if (fate === 'cut') interceptRequests(() => fate)
  else holdAnswers('whisper-transcribe')
  const shiftId = crypto.randomUUID()
  const closed = openSession(shiftId)
  await act(() => closed.current.toggleRecording())
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 2000 })
  void closed.current.toggleRecording()
  await wait(300)
  cleanup()
  vi.unstubAllGlobals()
  vi.setSystemTime(Date.now() + 50_000)
  interceptRequests(() => 'cut')
  const reopened = openSession(shiftId)
  await vi.waitFor(() => expect(reopened.current.unwrittenCount).toBe(1))
  interceptRequests(null)
  await act(async () => void window.dispatchEvent(new Event('online')))
  await vi.waitFor(() => expect(logs).toHaveLength(1), 5000)
  await vi.waitFor(() => expect(reopened.current.unwrittenCount).toBe(0))
  cleanup()
  await act(async () => void openSession(shiftId))
  expect(logs).toHaveLength(1)
})

it('lets the microphone go when the screen closes', async () => {
  const session = openSession()
  await act(() => session.current.toggleRecording())
  expect(openTracks.size).toBe(1)
  cleanup()
  await vi.waitFor(() => expect(openTracks.size).toBe(0))
})
