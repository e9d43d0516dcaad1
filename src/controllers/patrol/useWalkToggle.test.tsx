import { act, cleanup, renderHook } from '@testing-library/react'
import { afterEach, beforeAll, expect, it, vi } from 'vitest'
import { ToastProvider } from '../../providers/ToastProvider'
import { backend, holdAnswers, interceptRequests, signIn } from '../../testing/backend'
import { findPerson, readRow } from '../../testing/rows'
import type { LogEntry } from '../../types/log'
import type { Site } from '../../types/site'
import type { User } from '../../types/user'
import { useWalkToggle } from './useWalkToggle'

const MINUTE = 60_000
const SHIFT_ID = crypto.randomUUID()
const shiftStart = Date.now() - 60 * MINUTE

let user: User
let site: Site
let logs: LogEntry[] = []

beforeAll(async () => {
  const { id, organizationId } = await findPerson('officer')
  user = { id, organizationId, name: 'Marcus Webb', role: 'GUARD' }
  site = (await readRow('select id, name from sites where organization_id = $1', [organizationId])) as unknown as Site
  await signIn('officer')
})

afterEach(() => {
  cleanup()
  vi.useRealTimers()
  interceptRequests(null)
  localStorage.clear()
  logs = []
})

function openScreen(shiftId = SHIFT_ID) {
  const addLog = (entry: LogEntry) => void logs.push(entry)
  const work = {
    user,
    site,
    shiftId,
    shiftStartTime: shiftStart,
    currentLocation: null,
    logs,
    addLog,
    removeLog: () => {},
  }
  return renderHook(() => useWalkToggle(work), { wrapper: ToastProvider }).result
}

async function startWalk() {
  const screen = openScreen()
  await act(() => screen.current.toggleWalk())
}

it('goes on after a reload, and ends as one entry that tells what happened', async () => {
  await startWalk()
  cleanup()
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 125 * MINUTE + 7_400 })
  const screen = openScreen()
  expect(screen.current.formattedPatrolTime).toMatch(/^125:/)
  logs.push({ id: 'scan', timestamp: Date.now(), type: 'SCAN', content: 'Verified Checkpoint: Gate' })
  const tappedAt = Date.now()
  await act(() => {
    const ending = screen.current.toggleWalk()
    // The assistant thinks.
    vi.setSystemTime(tappedAt + MINUTE)
    return ending
  })
  expect(screen.current.activePatrol).toBeNull()
  const [start, , end] = logs
  expect(end?.timestamp).toBe(tappedAt)
  const readEntries = () =>
    backend.sql(
      `select id, type, metadata->'patrolEventCount' as count from log_entries where id = any ($1) order by type`,
      [[start?.id, end?.id]],
    )
  await vi.waitFor(async () =>
    expect(await readEntries()).toEqual([
      { id: end?.id, type: 'PATROL_SUMMARY', count: 1 },
      { id: start?.id, type: 'SYSTEM', count: null },
    ]),
  )
})

it('stays ended although the phone had no time to forget it', async () => {
  await startWalk()
  const stored = { ...localStorage }
  const screen = openScreen()
  await act(() => screen.current.toggleWalk())
  cleanup()
  Object.assign(localStorage, stored)
  expect(openScreen().current.activePatrol).toBeNull()
})

it('has ended with the tap also where the phone ends the app before the assistant has answered', async () => {
  await startWalk()
  const screen = openScreen()
  logs.push({ id: 'scan', timestamp: Date.now(), type: 'SCAN', content: 'Verified Checkpoint: Gate' })
  const release = holdAnswers('orchestrator')
  const tappedAt = Date.now()
  act(() => void screen.current.toggleWalk())
  cleanup()
  vi.useFakeTimers({ toFake: ['Date'], now: tappedAt + 90 * MINUTE })
  const next = openScreen()
  await vi.waitFor(() => expect(logs.at(-1)).toMatchObject({ type: 'PATROL_SUMMARY' }))
  expect(Number(logs.at(-1)?.timestamp) - tappedAt).toBeLessThan(1000)
  expect(next.current.activePatrol, 'the next round can begin').toBeNull()
  release()
  const readEnds = () => logs.filter(({ type }) => type === 'PATROL_SUMMARY').map(({ id }) => id)
  await vi.waitFor(() => expect(readEnds()).toHaveLength(2))
  expect(new Set(readEnds()).size, 'one entry, should the first page live on').toBe(1)
})

it('ends with the watch, with its summary, and is unknown to the next one', async () => {
  await startWalk()
  const stored = { ...localStorage }
  const screen = openScreen()
  logs.push({ id: 'answer', timestamp: Date.now(), type: 'CHAT', content: 'AI: Received' })
  const endTime = Date.now() + MINUTE
  await act(() => screen.current.endWithShift(endTime))
  expect(screen.current.activePatrol).toBeNull()
  const content = 'Patrol completed with no significant events reported.'
  expect(logs.at(-1)).toMatchObject({ type: 'PATROL_SUMMARY', timestamp: endTime, content })
  cleanup()
  Object.assign(localStorage, stored)
  logs = []
  expect(openScreen(crypto.randomUUID()).current.activePatrol).toBeNull()
})

it('is recorded once, as of its own end, where the watch ends before its summary is written', async () => {
  await startWalk()
  const screen = openScreen()
  logs.push({ id: 'scan', timestamp: Date.now(), type: 'SCAN', content: 'Verified Checkpoint: Gate' })
  const tappedAt = Date.now()
  await act(async () => {
    const ending = screen.current.toggleWalk()
    const { endWithShift } = screen.current
    await endWithShift(tappedAt + MINUTE)
    await ending
    await endWithShift(tappedAt + MINUTE)
  })
  const ends = logs.filter(({ type }) => type === 'PATROL_SUMMARY')
  expect(ends).toHaveLength(1)
  expect(Number(ends[0]?.timestamp) - tappedAt).toBeLessThan(1000)
})

it('tells nothing that was corrected or taken back while its summary was being written', async () => {
  await signIn('officer')
  interceptRequests(({ url }) =>
    url.pathname.endsWith('orchestrator') ? Response.json({ response: 'The dock gate was open.' }) : undefined,
  )
  await startWalk()
  const screen = openScreen()
  const note = { timestamp: Date.now(), type: 'OBSERVATION' } as const
  logs.push({ ...note, id: 'corrected', content: 'Dock gate open' }, { ...note, id: 'deleted', content: 'Wrong site' })
  const release = holdAnswers('orchestrator')
  let ending = Promise.resolve()
  act(() => {
    ending = screen.current.toggleWalk()
  })
  logs.splice(1, 2, { ...note, id: 'corrected', content: 'Dock gate shut' })
  release()
  await act(() => ending)
  const summary = logs.at(-1)
  expect(summary).toMatchObject({ type: 'PATROL_SUMMARY', metadata: { patrolEventCount: 1 } })
  expect(JSON.stringify(summary)).not.toMatch(/open|Wrong/)
})
