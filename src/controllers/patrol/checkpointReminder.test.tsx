import { cleanup, renderHook } from '@testing-library/react'
import { afterAll, afterEach, expect, it, vi } from 'vitest'
import { MINUTE_MS } from '../../config/constants'
import { ToastProvider } from '../../providers/ToastProvider'
import { planCheckpointReminder } from '../../services/device/checkpointReminder'
import { fetchColleagueScans } from '../../services/logService'
import { signIn } from '../../testing/backend'
import { Phone } from '../../testing/phone'
import { findPerson } from '../../testing/rows'
import type { LogEntry } from '../../types/log'
import type { Site } from '../../types/site'
import type { User } from '../../types/user'
import { wait } from '../../utils/wait'
import { useCheckpointMonitor } from './useCheckpointMonitor'

vi.mock('../../services/logService', { spy: true })

const phone = new Phone()
afterEach(() => {
  cleanup()
  phone.calls.length = 0
})
afterAll(() => phone.leave())

await signIn('officer')
const user = { ...(await findPerson('officer')), name: 'Marcus Webb', role: 'GUARD' } as User
const site = { id: 's1', name: 'Mill', checkpoints: [{ id: 'gate', name: 'Gate', requiredCadenceMin: 30 }] } as Site
const start = Date.now() - 10 * MINUTE_MS
const patrol = { user, site, shiftId: 'shift', shiftStartTime: start, addLog: vi.fn(), isHere: true }

/** Words, and minutes after the beginning of the watch. */
const listReminders = () =>
  (phone.listCalls('LocalNotifications.schedule') as { notifications: { body: string; schedule?: { at: Date } }[] }[])
    .flatMap(({ notifications }) => notifications)
    .map(({ body, schedule }) => [body, schedule && Math.round((+new Date(schedule.at) - start) / MINUTE_MS)])

it('takes back what the app had planned before the phone ended it, should the watch be over', async () => {
  const state = { logs: [], isTimelineComplete: false, isPaused: true }
  renderHook(() => useCheckpointMonitor({ ...patrol, ...state }), { wrapper: ToastProvider }).unmount()
  await vi.waitFor(() => expect(phone.listCalls('LocalNotifications.cancel')).toEqual([{ notifications: [{ id: 2 }] }]))
})

it('has the phone remind of the next round while it sleeps, before the office looks for its officer', async () => {
  phone.answer('LocalNotifications.checkPermissions', { display: 'granted' })
  const state = { isTimelineComplete: true, isPaused: false }
  const watch = renderHook(({ logs }) => useCheckpointMonitor({ ...patrol, ...state, logs }), {
    initialProps: { logs: [] as LogEntry[] },
    wrapper: ToastProvider,
  })
  const text = 'Gate is due for a scan.'
  await vi.waitFor(() => expect(listReminders()).toEqual([[text, 38]]), 3000)

  const timestamp = Date.now()
  watch.rerender({ logs: [{ id: 'l', type: 'SCAN', content: '', timestamp, metadata: { checkpointId: 'gate' } }] })
  await vi.waitFor(() => expect(listReminders().slice(1)).toEqual([[text, 48]]), 3000)
  watch.unmount()
  await vi.waitFor(() => expect(phone.listCalls('LocalNotifications.cancel')).toEqual([{ notifications: [{ id: 2 }] }]))
})

it.each([
  ['where no round is due', [], 240],
  ['beside a colleague who walks the rounds', site.checkpoints, 30],
])(
  'has the phone ask for a sign of life %s, before the office looks for its officer',
  async (_, checkpoints, limit) => {
    phone.answer('LocalNotifications.checkPermissions', { display: 'granted' })
    const scan = { checkpoint_id: 'gate', scanned_at: new Date().toISOString() }
    vi.mocked(fetchColleagueScans).mockResolvedValue([scan] as Awaited<ReturnType<typeof fetchColleagueScans>>)
    const state = { site: { ...site, checkpoints }, logs: [], isTimelineComplete: true, isPaused: false }
    const shiftStartTime = start - 60 * MINUTE_MS
    renderHook(() => useCheckpointMonitor({ ...patrol, ...state, shiftStartTime }), { wrapper: ToastProvider })
    await vi.waitFor(() => expect(listReminders()).toHaveLength(1), 3000)
    const [[text, minutes] = []] = listReminders()
    expect(text).toBe('Open the app, or your office will look for you.')
    // It does so a quarter of an hour after this limit; the phone was last seen ten minutes after `start`.
    expect(minutes).toBeGreaterThanOrEqual(10 + limit)
    expect(minutes).toBeLessThanOrEqual(15 + limit)
  },
)

it('leaves no reminder behind where the watch ends while one is being planned', async () => {
  phone.answer('LocalNotifications.checkPermissions', () => wait(50).then(() => ({ display: 'granted' })))
  planCheckpointReminder({ title: 'Checkpoint Due', text: 'Gate is due for a scan.', time: Date.now() + MINUTE_MS })
  planCheckpointReminder()
  await vi.waitFor(() => expect(phone.listCalls('LocalNotifications.schedule')).toHaveLength(1))
  await vi.waitFor(() => expect(phone.calls.at(-1)?.[0]).toBe('LocalNotifications.cancel'))
})
