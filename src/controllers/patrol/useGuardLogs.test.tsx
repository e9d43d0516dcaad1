import { act, cleanup, renderHook } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { logsStorageKey } from '../../config/storageKeys'
import { ToastProvider, useToast } from '../../providers/ToastProvider'
import { clearStoredShiftLogs, writeTimelineCache } from '../../services/timelineCache'
import { backend, interceptRequests, signIn } from '../../testing/backend'
import { LogEntryType } from '../../types/log'
import { useGuardLogs } from './useGuardLogs'

const MINUTE = 60_000

let userId: string
let shiftStart: number

beforeEach(async () => {
  userId = (await signIn('officer')).id
  shiftStart = Date.now() - 480 * MINUTE
  await backend.sql('delete from log_entries')
})

afterEach(() => {
  cleanup()
  localStorage.clear()
})

const addEntries = (count: number, content = 'Entry') =>
  backend.sql<{ id: string }>(
    `insert into log_entries (user_id, type, content, audience, timestamp)
     select $1, 'OBSERVATION', $2 || ' ' || n, 'both', $3::timestamptz + n * interval '30 seconds'
     from generate_series(1, $4) n returning id`,
    [userId, content, new Date(shiftStart).toISOString(), count],
  )

async function openTimeline(count: number) {
  const { result } = renderHook(() => ({ ...useGuardLogs(userId, shiftStart), toast: useToast() }), {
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

it('leaves out the patrol before, also on a phone that has nothing of this one', async () => {
  const patrolStart = shiftStart
  for (const start of [patrolStart - 90 * MINUTE, patrolStart]) {
    shiftStart = start
    await addEntries(1, 'Patrol Started')
    await addEntries(2, `Entry of ${start}`)
  }
  const timeline = await openTimeline(3)
  expect(readContents(timeline).at(-1)).toBe(`Entry of ${patrolStart} 2`)
})

it('leaves it out as well while all entries of this one still wait on the phone', async () => {
  const own = { id: 'own', timestamp: shiftStart, type: LogEntryType.SYSTEM, content: 'Patrol Started' }
  writeTimelineCache(userId, [own], shiftStart)
  const patrolStart = shiftStart
  shiftStart -= 90 * MINUTE
  await addEntries(2, 'Patrol Started')
  shiftStart = patrolStart
  const timeline = await openTimeline(1)
  await vi.waitFor(() => expect(timeline.current.hasMoreDbLogs).toBe(false), { timeout: 10_000 })
  expect(readContents(timeline)).toEqual(['Patrol Started'])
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

it('takes back a change that could not be stored', async () => {
  shiftStart = Date.now() - MINUTE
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
