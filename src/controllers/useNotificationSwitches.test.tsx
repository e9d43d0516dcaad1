import { act, cleanup, renderHook, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { ToastProvider } from '../providers/ToastProvider'
import * as push from '../services/pushService'
import type { User } from '../types/user'
import { type SwitchWords, useNotificationSwitches } from './useNotificationSwitches'

vi.mock('../services/pushService')

const WORDS: SwitchWords = {
  unsupported: ['No pushes here', 'Take the phone.'],
  blocked: ['Blocked', 'Allow them first.'],
  unregistered: ['Not registered', 'Check your settings.'],
  emailNotifications: ['Mails stay', 'Not saved.'],
  pushNotifications: ['Pushes stay', 'Not saved.'],
}
const save = vi.fn(async () => {})

afterEach(cleanup)
beforeEach(() => {
  vi.resetAllMocks()
  vi.mocked(push.isPushSupported).mockReturnValue(true)
  vi.mocked(push.registerPushNotifications).mockResolvedValue({ success: true })
  vi.mocked(push.unregisterPushNotifications).mockResolvedValue()
})

function openSettings() {
  const user = { id: 'u1', settings: { emailNotifications: false, pushNotifications: false } } as User
  return renderHook(() => useNotificationSwitches(user, save, WORDS), { wrapper: ToastProvider }).result
}

it.each([
  ['the device takes none', () => vi.mocked(push.isPushSupported).mockReturnValue(false), 'Take the phone.'],
  ['they are blocked', () => vi.mocked(push.getPushPermissionStatus).mockResolvedValue('denied'), 'Allow them first.'],
  [
    'the phone gets no address',
    () => vi.mocked(push.registerPushNotifications).mockResolvedValue({ success: false }),
    'Check your settings.',
  ],
  ['the save fails', () => save.mockRejectedValue(new TypeError('x is undefined')), 'Not saved.'],
])('goes back, and says why, when %s', async (_, prepare, message) => {
  prepare()
  const switches = openSettings()
  await act(async () => switches.current.changePush(true))
  expect(screen.getByRole('alert').textContent).toContain(message)
  expect([switches.current.push, switches.current.isSavingPush]).toEqual([false, false])
  // No address stays behind that nobody wants to ring.
  expect(push.unregisterPushNotifications).toHaveBeenCalledWith('u1')
})

it('leaves the pushes of the phone on when they are switched off at a desk', async () => {
  vi.mocked(push.isPushSupported).mockReturnValue(false)
  const switches = openSettings()
  await act(async () => switches.current.changePush(false))
  expect(screen.getByRole('alert').textContent).toContain('on the phone that gets them')
  expect([save.mock.calls, vi.mocked(push.unregisterPushNotifications).mock.calls]).toEqual([[], []])
})

it('shows the new place while it is saved', async () => {
  let finish = () => {}
  save.mockReturnValue(new Promise((done) => (finish = done)))
  const switches = openSettings()
  await act(async () => switches.current.changeEmail(true))
  expect([switches.current.email, switches.current.isSavingEmail]).toEqual([true, true])
  expect(save).toHaveBeenCalledWith({ emailNotifications: true })
  await act(async () => finish())
  expect(switches.current.isSavingEmail).toBe(false)
})

it('does not call pushes on that the phone blocks', async () => {
  vi.mocked(push.isPushSupported).mockReturnValue(true)
  vi.mocked(push.getPushPermissionStatus).mockResolvedValue('denied')
  const user = { id: 'ada', organizationId: 'org' } as User
  const { result } = renderHook(() => useNotificationSwitches(user, vi.fn(), WORDS), { wrapper: ToastProvider })
  await vi.waitFor(() => expect(result.current.push).toBe(false))
})
