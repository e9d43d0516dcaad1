import { act, cleanup, renderHook } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { CHECKPOINT_CHECK_INTERVAL_MS, MINUTE_MS } from '../../config/constants'
import { ToastProvider } from '../../providers/ToastProvider'
import { createAdminAlert, raiseAlertSurely } from '../../services/adminAlertService'
import { playCheckpointWarningCue } from '../../services/haptics'
import { sendPatrolLocalNotification } from '../../services/localNotificationService'
import { fetchColleagueScans } from '../../services/logService'
import { backend, interceptRequests, signIn } from '../../testing/backend'
import { addShift, addSite, findPerson, readRow } from '../../testing/rows'
import type { LogEntry } from '../../types/log'
import type { Site } from '../../types/site'
import type { User } from '../../types/user'
import { readTime } from '../../utils/clock'
import { useCheckpointMonitor } from './useCheckpointMonitor'
import { useStatusHeartbeat } from './useStatusHeartbeat'

vi.mock('../../services/adminAlertService')
vi.mock('../../services/haptics')
vi.mock('../../services/localNotificationService', { spy: true })
vi.mock('../../services/logService', { spy: true })

let user: User
/** Before a warning, the phone asks what colleagues have scanned. */
const settle = () => act(() => new Promise((done) => setTimeout(done, 10)))

beforeEach(async () => {
  await signIn('officer')
  user = { ...(await findPerson('officer')), name: 'Marcus Webb', role: 'GUARD' }
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'Date'] })
})

afterEach(() => {
  cleanup()
  vi.useRealTimers()
  interceptRequests(null)
  localStorage.clear()
})

it('warns of an overdue checkpoint once at each level, and tells the administrators at the last, and each few hours after it', async () => {
  // An answer of the backend would tell the true time.
  interceptRequests(() => 'cut')
  vi.mocked(fetchColleagueScans).mockResolvedValue([])
  const shiftStartTime = Date.now() - 95 * MINUTE_MS
  const scan = (checkpointId: string, minutesAgo: number): LogEntry => {
    const timestamp = Date.now() - minutesAgo * MINUTE_MS
    return { id: `${checkpointId} ${timestamp}`, type: 'SCAN', content: '', timestamp, metadata: { checkpointId } }
  }
  // A colleague has scanned the dock during this shift, the officer only before it.
  const checkpoints = [
    { id: 'gate', name: 'Gate' },
    { id: 'dock', name: 'Dock', lastScanned: Date.now() - MINUTE_MS },
  ]
  const site = { id: 's1', name: 'Mill', checkpoints } as Site
  let logs = [scan('dock', 130), scan('gate', 0)]
  const warnings: string[] = []
  // Clients never read these.
  const addLog = ({ content, audience }: LogEntry) =>
    void warnings.push((audience === 'officer' && content.split(' overdue')[0]) || '')
  const patrol = { user, site, shiftId: 'shift', shiftStartTime, addLog, isHere: true }
  const openScreen = async (isPaused = false) => {
    // At first, the timeline is not read yet.
    const screen = renderHook(
      ({ isTimelineComplete }) => useCheckpointMonitor({ ...patrol, logs, isTimelineComplete, isPaused }),
      { initialProps: { isTimelineComplete: false }, wrapper: ToastProvider },
    )
    screen.rerender({ isTimelineComplete: true })
    await settle()
    return screen
  }
  const pass = async (minutes: number) => {
    for (let left = minutes; left > 0; left -= 10) {
      act(() => vi.advanceTimersByTime(Math.min(left, 10) * MINUTE_MS))
      await settle()
    }
  }

  await openScreen(true)
  await pass(10)
  expect(warnings, 'of a shift that is over').toEqual([])
  cleanup()
  const justExtended = { ...patrol, logs, isTimelineComplete: true, isPaused: false, extendedAt: readTime() }
  renderHook(() => useCheckpointMonitor(justExtended), { wrapper: ToastProvider })
  await settle()
  expect(warnings, 'of a shift that was locked').toEqual([])
  cleanup()
  await openScreen()
  expect(warnings).toEqual(['MISSED SCAN: Checkpoint Dock'])
  cleanup()
  const screen = await openScreen()
  await pass(50)
  expect(warnings.slice(1)).toEqual(['CRITICAL: Checkpoint Dock', 'SECURITY BREACH: Checkpoint Dock'])

  logs = [...logs, scan('dock', 0), scan('gate', 0)]
  screen.rerender({ isTimelineComplete: true })
  await pass(92)
  expect(warnings.slice(3)).toEqual(['MISSED SCAN: Checkpoint Gate', 'MISSED SCAN: Checkpoint Dock'])
  const notices = [...document.querySelectorAll('[role=alert]')].map((notice) => notice.textContent)
  expect(notices.at(-1), 'one notice for both').toContain('2 checkpoints are overdue by up to 30 minutes')
  const expectAlerts = (count: number, why?: string) =>
    vi.waitFor(() => expect(raiseAlertSurely, why).toHaveBeenCalledTimes(count), 5000)
  await expectAlerts(1)
  const [[alert] = []] = vi.mocked(raiseAlertSurely).mock.calls
  expect(alert).toMatchObject({ type: 'MISSED_SCAN', details: expect.stringContaining('missed Dock') })
  await pass(100)
  await expectAlerts(3)
  await pass(200)
  await expectAlerts(4, 'again, for no round is walked')
  const isIdle = vi.mocked(raiseAlertSurely).mock.calls.map(([{ details }]) => details.includes('has scanned none'))
  expect(isIdle, 'says so').toEqual([false, true, true, true])
})

it('warns silently whoever has just called for help, and may be hiding', async () => {
  vi.mocked(fetchColleagueScans).mockResolvedValue([])
  const site = { id: 's1', name: 'Mill', checkpoints: [{ id: 'gate', name: 'Gate' }] } as Site
  const patrol = { user, site, shiftId: 'shift', shiftStartTime: readTime() - 95 * MINUTE_MS, addLog: vi.fn() }
  vi.mocked(playCheckpointWarningCue).mockClear()
  const warn = async (minutesAgo: number) => {
    const timestamp = readTime() - minutesAgo * MINUTE_MS
    const call = { id: 'c', type: 'INCIDENT', content: '', timestamp, metadata: { severity: 'CRITICAL' } } as LogEntry
    const state = { isHere: false, isTimelineComplete: true, isPaused: false }
    renderHook(() => useCheckpointMonitor({ ...patrol, ...state, logs: [call] }), { wrapper: ToastProvider })
    await settle()
    const notice = document.querySelector('[role=alert]')?.textContent
    cleanup()
    localStorage.clear()
    return [notice, vi.mocked(playCheckpointWarningCue).mock.calls.length]
  }
  expect(await warn(10)).toEqual([expect.stringContaining('Gate'), 0])
  expect(await warn(70)).toEqual([expect.stringContaining('Gate'), 1])
})

it('accuses nobody on a device that only looks on, nor of a watch that ended or a visit by a colleague', async () => {
  vi.useRealTimers()
  vi.mocked(fetchColleagueScans).mockRestore()
  vi.mocked(raiseAlertSurely).mockClear()
  const siteId = await addSite(user.organizationId ?? '', 'Mill')
  const gate = await readRow<Site['checkpoints'][0]>(
    "insert into checkpoints (site_id, name) values ($1, 'Gate') returning id, name",
    [siteId],
  )
  const site = { id: 's1', name: 'Mill', checkpoints: [gate] } as Site
  const note = { id: 'n', type: 'OBSERVATION', content: 'Quiet', timestamp: Date.now() - 60 * MINUTE_MS } as LogEntry
  const patrol = {
    user,
    site,
    shiftId: await addShift(user, Date.now() - 600 * MINUTE_MS, siteId),
    shiftStartTime: Date.now() - 600 * MINUTE_MS,
    logs: [note],
    addLog: vi.fn(),
  }
  const open = (isHere: boolean) =>
    renderHook(() => useCheckpointMonitor({ ...patrol, isHere, isTimelineComplete: true, isPaused: false }), {
      wrapper: ToastProvider,
    })
  open(false)
  await vi.waitFor(() => expect(patrol.addLog).toHaveBeenCalled())
  await new Promise((done) => setTimeout(done, 100))
  expect(raiseAlertSurely).not.toHaveBeenCalled()
  open(true)
  await vi.waitFor(() => expect(raiseAlertSurely).toHaveBeenCalled())
  const isUntrue = vi.mocked(raiseAlertSurely).mock.lastCall?.[1]
  expect(await isUntrue?.()).toBe(false)
  await backend.sql("update shifts set status = 'COMPLETED', end_time = now() - interval '1 hour' where id = $1", [
    patrol.shiftId,
  ])
  expect(await isUntrue?.()).toBe(true)

  await backend.sql("update shifts set status = 'ACTIVE', end_time = null where id = $1", [patrol.shiftId])
  expect(await isUntrue?.()).toBe(false)
  const colleague = await findPerson('admin')
  await backend.sql(
    `insert into log_entries (user_id, shift_id, type, content, audience, "timestamp", metadata)
     select $1, $2, 'SCAN', 'Scan', 'both', now() - minutes * interval '1 minute', $3::jsonb
     from generate_series(0, 5, 5) minutes`,
    [colleague.id, await addShift(colleague, patrol.shiftStartTime, siteId), { checkpointId: gate.id }],
  )
  expect(await isUntrue?.(), 'visited by a colleague').toBe(true)
  cleanup()
  patrol.logs = []
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'Date'] })
  const stay = async (checks: number) => {
    for (let i = 0; i < checks; i++) {
      await new Promise((done) => setTimeout(done, 50))
      vi.advanceTimersByTime(CHECKPOINT_CHECK_INTERVAL_MS)
    }
    await new Promise((done) => setTimeout(done, 100))
  }
  open(true)
  await stay(1)
  expect(raiseAlertSurely, 'a forgotten watch may end now').toHaveBeenCalledTimes(1)
  await stay(3)
  expect(raiseAlertSurely).toHaveBeenCalledTimes(2)
  const [idleness, isHeard] = vi.mocked(raiseAlertSurely).mock.lastCall ?? []
  expect(idleness?.details).toMatch(
    /^Marcus Webb has recorded nothing for 60\d minutes at Mill. A colleague has scanned the checkpoints.$/,
  )
  expect(await isHeard?.()).toBe(false)
  cleanup()
  patrol.site = { ...site, checkpoints: [{ ...gate, requiredCadenceMin: 300 }] }
  open(true)
  await stay(4)
  expect(raiseAlertSurely, 'two officers take turns').toHaveBeenCalledTimes(2)
  patrol.site = site
  vi.useRealTimers()

  await backend.sql(`update log_entries set "timestamp" = now() - interval '5 hours' where user_id = $1`, [
    colleague.id,
  ])
  cleanup()
  open(true)
  await new Promise((done) => setTimeout(done, 100))
  expect(raiseAlertSurely, 'a forgotten watch may end now').toHaveBeenCalledTimes(2)
  cleanup()
  patrol.logs = [note]
  open(true)
  await vi.waitFor(() => expect(raiseAlertSurely).toHaveBeenCalledTimes(3))
  const told = vi.mocked(raiseAlertSurely).mock.lastCall?.[0]
  expect(told?.details, 'the colleague has gone home').toMatch(/^Marcus Webb missed/)
})

it('tells the administrators once of an officer who is not heard of three times in a row, by the phone on patrol', async () => {
  let beats = 0
  interceptRequests(({ url, method }) => {
    if (method !== 'PATCH' || !url.pathname.endsWith('/guards')) return undefined
    beats++
    return Response.json({ message: 'Broken' }, { status: 500 })
  })
  vi.stubGlobal('matchMedia', () => ({ matches: false }))
  const open = (isHere: boolean) => renderHook(() => useStatusHeartbeat(isHere, user, 'Mill', 'ON_PATROL', null, 80))
  open(false)
  open(true)
  for (const count of [1, 2, 3, 4, 5]) {
    await vi.waitFor(() => expect(beats).toBe(count))
    vi.advanceTimersByTime(5 * MINUTE_MS)
  }
  // A phone that has slept reports as it wakes, for its timers stood still.
  vi.setSystemTime(Date.now() + 6 * MINUTE_MS)
  for (const _ of 'ab') document.dispatchEvent(new Event('visibilitychange'))
  await vi.waitFor(() => expect(beats).toBe(7))
  window.dispatchEvent(new Event('online'))
  await vi.waitFor(() => expect(beats, 'as the network comes back').toBe(8))

  // On a computer, that says nothing of an officer who has gone on with the phone.
  vi.stubGlobal('matchMedia', () => ({ matches: true }))
  vi.advanceTimersByTime(20 * MINUTE_MS)
  const beatsBefore = beats
  vi.advanceTimersByTime(20 * MINUTE_MS)
  expect(beats).toBe(beatsBefore)
  window.dispatchEvent(new Event('pointerdown'))
  await vi.waitFor(() => expect(beats).toBe(beatsBefore + 1))
  vi.unstubAllGlobals()
  const details = expect.stringContaining('Marcus Webb at Mill has missed 3 consecutive')
  expect(vi.mocked(createAdminAlert).mock.calls).toMatchObject([[{ type: 'HEARTBEAT_FAILURE', details }]])
})

it.each([
  ['who walks the rounds', false, 1],
  ['but not who may hide in a dead spot', true, 0],
])('rings for a lost line %s', async (_, isHiding, count) => {
  vi.mocked(sendPatrolLocalNotification).mockClear()
  let beats = 0
  interceptRequests(({ url, method }) => {
    if (method !== 'PATCH' || !url.pathname.endsWith('/guards')) return undefined
    beats++
    return Response.json({ message: 'Broken' }, { status: 500 })
  })
  renderHook(() => useStatusHeartbeat(true, user, 'Mill', 'ON_PATROL', null, 80, isHiding))
  for (const beat of [1, 2, 3, 4]) {
    await vi.waitFor(() => expect(beats).toBe(beat))
    vi.advanceTimersByTime(5 * MINUTE_MS)
  }
  expect(sendPatrolLocalNotification).toHaveBeenCalledTimes(count)
})

it('does not say that the office was told of a missed round while there is no line', async () => {
  interceptRequests(() => 'cut')
  vi.mocked(fetchColleagueScans).mockRejectedValue(new TypeError('Failed to fetch'))
  const warnings: string[] = []
  const site = { id: 's1', name: 'Garage', checkpoints: [{ id: 'ramp', name: 'Ramp' }] } as Site
  const patrol = { user, site, shiftId: 'cellar', shiftStartTime: Date.now() - 180 * MINUTE_MS, logs: [], isHere: true }
  const addLog = ({ content }: LogEntry) => void warnings.push(content)
  renderHook(() => useCheckpointMonitor({ ...patrol, addLog, isTimelineComplete: true, isPaused: false }), {
    wrapper: ToastProvider,
  })
  await settle()
  expect(warnings).toEqual([expect.stringContaining('SECURITY BREACH: Checkpoint Ramp')])
  expect(warnings[0]).not.toContain('Admin notified')
})

it('does not say that the office was told while a forgotten watch may still be ended', async () => {
  vi.mocked(fetchColleagueScans).mockResolvedValue([])
  vi.mocked(raiseAlertSurely).mockClear()
  const warnings: string[] = []
  const site = { id: 's1', name: 'Mill', checkpoints: [{ id: 'gate', name: 'Gate' }] } as Site
  const patrol = { user, site, shiftId: 'visit', shiftStartTime: readTime() - 300 * MINUTE_MS, logs: [], isHere: true }
  const addLog = ({ content }: LogEntry) => void warnings.push(content)
  renderHook(() => useCheckpointMonitor({ ...patrol, addLog, isTimelineComplete: true, isPaused: false }), {
    wrapper: ToastProvider,
  })
  await settle()
  expect(raiseAlertSurely).not.toHaveBeenCalled()
  expect(warnings).toEqual([expect.stringMatching(/^SECURITY BREACH: .* Admin not notified yet: end your watch/)])
})
