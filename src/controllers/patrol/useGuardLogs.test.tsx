import { act, cleanup, renderHook } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { logsStorageKey } from '../../config/storageKeys'
import { ToastProvider, useToast } from '../../providers/ToastProvider'
import { clearStoredShiftLogs } from '../../services/timeline/timelineCache'
import { backend, holdAnswers, interceptRequests, signIn } from '../../testing/backend'
import { addShift, findPerson } from '../../testing/rows'
import { useGuardLogs } from './useGuardLogs'

const MINUTE = 60_000

let userId: string
let shiftStart: number
let shiftId: string

beforeEach(async () => {
  userId = (await signIn('officer')).id
  await backend.sql('delete from log_entries')
  await beginShift(Date.now() - 480 * MINUTE)
})

async function beginShift(startTime: number) {
  shiftStart = startTime
  shiftId = await addShift(await findPerson('officer'), startTime)
}

afterEach(() => {
  cleanup()
  localStorage.clear()
})

const addEntries = (count: number, content = 'Entry') =>
  backend.sql<{ id: string }>(
    `insert into log_entries (user_id, shift_id, type, content, audience, timestamp)
     select $1, $2, 'OBSERVATION', $3 || ' ' || n, 'both', $4::timestamptz + n * interval '30 seconds'
     from generate_series(1, $5) n returning id`,
    [userId, shiftId, content, new Date(shiftStart).toISOString(), count],
  )

async function openTimeline(count: number) {
  const { result } = renderHook(() => ({ ...useGuardLogs(userId, shiftStart, shiftId), toast: useToast() }), {
    wrapper: ToastProvider,
  })
  await vi.waitFor(() => expect(result.current.logs).toHaveLength(count), { timeout: 10_000 })
  return result
}
const readContents = (timeline: Awaited<ReturnType<typeof openTimeline>>) =>
  timeline.current.logs.map(({ content }) => content)

it('has the whole night, and the newest fifty at once after a reload', async () => {
  await addEntries(600)
  const timeline = await openTimeline(600)
  expect(readContents(timeline)[0]).toBe('Entry 1')
  expect(timeline.current.hasMoreDbLogs).toBe(false)
  cleanup()
  interceptRequests(() => 'cut')
  expect(readContents(await openTimeline(50)).at(-1)).toBe('Entry 600')
})

it('has nothing of the patrol that ended a moment before, on the phone or on the backend', async () => {
  await beginShift(Date.now() - 2 * MINUTE)
  await addEntries(2, 'Of the former client')
  await openTimeline(2)
  cleanup()
  await beginShift(Date.now() - MINUTE)
  await addEntries(1)
  expect(readContents(await openTimeline(1))).toEqual(['Entry 1'])
})

it('follows what others write, until the patrol ends', async () => {
  const timeline = await openTimeline(0)
  // The channel needs a moment to open.
  await vi.waitFor(
    async () => {
      await addEntries(1, 'From elsewhere')
      expect(timeline.current.logs.length).toBeGreaterThan(0)
    },
    { timeout: 10_000, interval: 300 },
  )
  act(() => clearStoredShiftLogs(userId))
  expect(timeline.current.logs).toEqual([])
  expect(localStorage.getItem(logsStorageKey(userId))).toBeNull()
})

it('does not bring back what was deleted while the timeline was being read', async () => {
  const [entry] = await addEntries(2)
  await openTimeline(2)
  cleanup()
  const release = holdAnswers('shift_id=eq.')
  const timeline = await openTimeline(2)
  await act(() => timeline.current.deleteLog(entry?.id ?? ''))
  // The live message of the deletion comes first.
  await new Promise((done) => setTimeout(done, 300))
  expect(timeline.current.hasMoreDbLogs, 'still being read').toBe(true)
  release()
  await vi.waitFor(() => expect(timeline.current.hasMoreDbLogs).toBe(false))
  expect(readContents(timeline)).toEqual(['Entry 2'])
})

it('keeps a text that was changed while the timeline was being read', async () => {
  const [entry] = await addEntries(2)
  await openTimeline(2)
  cleanup()
  const release = holdAnswers('shift_id=eq.')
  const timeline = await openTimeline(2)
  await act(() => timeline.current.updateLog(entry?.id ?? '', 'Changed'))
  // The live message of the change comes first.
  await new Promise((done) => setTimeout(done, 300))
  expect(timeline.current.hasMoreDbLogs, 'still being read').toBe(true)
  release()
  await vi.waitFor(() => expect(timeline.current.hasMoreDbLogs).toBe(false))
  expect(readContents(timeline)).toEqual(['Changed', 'Entry 2'])
})

it('keeps a text whose change is still on its way when the timeline is read again', async () => {
  const [entry] = await addEntries(2)
  const { result, rerender } = renderHook(() => useGuardLogs(userId, shiftStart, shiftId), { wrapper: ToastProvider })
  await vi.waitFor(() => expect(result.current.hasMoreDbLogs).toBe(false), { timeout: 10_000 })
  const { fetch } = globalThis
  let release = () => {}
  const released = new Promise<void>((done) => {
    release = done
  })
  const read = vi.fn()
  vi.stubGlobal('fetch', async (...[address, options]: Parameters<typeof fetch>) => {
    if (options?.method === 'PATCH') await released
    const answer = await fetch(address, options)
    if (String(address).includes('shift_id=eq.')) read()
    return answer
  })
  let changing = Promise.resolve()
  act(() => {
    changing = result.current.updateLog(entry?.id ?? '', 'Changed')
  })
  // As after a lost line.
  shiftStart += 1
  rerender()
  await vi.waitFor(() => expect(read).toHaveBeenCalled())
  await act(() => new Promise((done) => setTimeout(done, 100)))
  vi.unstubAllGlobals()
  expect(result.current.logs.map(({ content }) => content)).toEqual(['Changed', 'Entry 2'])
  release()
  await act(() => changing)
})

it('forgets what was deleted on another device while this one slept', async () => {
  const [entry] = await addEntries(2)
  const timeline = await openTimeline(2)
  await vi.waitFor(() => expect(timeline.current.hasMoreDbLogs).toBe(false))
  cleanup()
  await backend.sql('delete from log_entries where id = $1', [entry?.id])
  // Its live message is over by then.
  await new Promise((done) => setTimeout(done, 500))
  const later = await openTimeline(2)
  await vi.waitFor(() => expect(later.current.hasMoreDbLogs).toBe(false))
  expect(readContents(later)).toEqual(['Entry 2'])
})

it('forgets a note of its own that was deleted on another device', async () => {
  await addEntries(1)
  const timeline = await openTimeline(1)
  const note = { id: crypto.randomUUID(), timestamp: Date.now(), type: 'OBSERVATION', content: 'Mistaken' } as const
  act(() => timeline.current.addLog(note))
  await vi.waitFor(
    async () => {
      await backend.sql('delete from log_entries where id = $1', [note.id])
      await backend.sql(
        `insert into log_entries (id, user_id, shift_id, type, content, audience) values ($1, $2, $3, $4, $5, 'both')`,
        [note.id, userId, shiftId, note.type, note.content],
      )
      await new Promise((done) => setTimeout(done, 200))
      expect(timeline.current.logs.at(-1)?.receivedAt).toBeDefined()
    },
    { timeout: 10_000, interval: 300 },
  )
  cleanup()
  await backend.sql('delete from log_entries where id = $1', [note.id])
  await new Promise((done) => setTimeout(done, 500))
  const later = await openTimeline(1)
  expect(readContents(later)).toEqual(['Entry 1'])
})

it('takes back a change that could not be stored', async () => {
  await beginShift(Date.now() - MINUTE)
  const [entry] = await addEntries(1)
  const id = entry?.id ?? ''
  const timeline = await openTimeline(1)
  interceptRequests(({ method }) => (method === 'GET' ? undefined : 'cut'))
  await act(() => expect(timeline.current.updateLog(id, 'Changed')).rejects.toThrow())
  await act(() => expect(timeline.current.deleteLog(id)).rejects.toThrow())
  expect(readContents(timeline)).toEqual(['Entry 1'])
  expect(timeline.current.toast.toasts.map(({ title }) => title)).toEqual(['Entry Not Changed', 'Entry Not Deleted'])
  interceptRequests(null)
  await act(() => timeline.current.updateLog(id, 'Changed'))
  expect(readContents(timeline)).toEqual(['Changed'])
  expect(await backend.sql('select content from log_entries')).toEqual([{ content: 'Changed' }])
})
