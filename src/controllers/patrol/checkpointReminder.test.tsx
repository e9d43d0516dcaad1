import { cleanup, renderHook } from '@testing-library/react'
import { afterAll, afterEach, expect, it, vi } from 'vitest'
import { MINUTE_MS } from '../../config/constants'
import { ToastProvider } from '../../providers/ToastProvider'
import { signIn } from '../../testing/backend'
import { Phone } from '../../testing/phone'
import { findPerson } from '../../testing/rows'
import type { LogEntry } from '../../types/log'
import type { Site } from '../../types/site'
import type { User } from '../../types/user'
import { useCheckpointMonitor } from './useCheckpointMonitor'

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

it('takes back what the app had planned before the phone ended it, should the watch be over', async () => {
  const state = { logs: [], isTimelineComplete: false, isPaused: true }
  renderHook(() => useCheckpointMonitor({ ...patrol, ...state }), { wrapper: ToastProvider }).unmount()
  await vi.waitFor(() => expect(phone.listCalls('LocalNotifications.cancel')).toEqual([{ notifications: [{ id: 2 }] }]))
})

it('has the phone remind of the next round while it sleeps', async () => {
  phone.answer('LocalNotifications.checkPermissions', { display: 'granted' })
  const state = { isTimelineComplete: true, isPaused: false }
  const watch = renderHook(({ logs }) => useCheckpointMonitor({ ...patrol, ...state, logs }), {
    initialProps: { logs: [] as LogEntry[] },
    wrapper: ToastProvider,
  })
  const listReminders = () =>
    (phone.listCalls('LocalNotifications.schedule') as { notifications: { body: string; schedule?: { at: Date } }[] }[])
      .flatMap(({ notifications }) => notifications)
      .map(({ body, schedule }) => [body, schedule && Math.round((+new Date(schedule.at) - start) / MINUTE_MS)])
  const text = 'Gate is due for a scan.'
  await vi.waitFor(() => expect(listReminders()).toEqual([[text, 63]]), 3000)

  const timestamp = Date.now()
  watch.rerender({ logs: [{ id: 'l', type: 'SCAN', content: '', timestamp, metadata: { checkpointId: 'gate' } }] })
  await vi.waitFor(() => expect(listReminders().slice(1)).toEqual([[text, 73]]), 3000)
  watch.unmount()
  await vi.waitFor(() => expect(phone.listCalls('LocalNotifications.cancel')).toEqual([{ notifications: [{ id: 2 }] }]))
})
