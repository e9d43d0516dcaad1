import { Capacitor } from '@capacitor/core'
import { expect, it, vi } from 'vitest'
import { startNativeShell } from './nativeStartup'

const ready = vi.hoisted(() => vi.fn(() => Promise.reject(new Error('No plugin'))))
vi.mock('@capawesome/capacitor-live-update', () => ({ LiveUpdate: { ready } }))
vi.mock('../push/pushChannels', () => ({ createNotificationChannels: async () => {} }))
vi.mock('./unsentCallNotice', () => ({ withdrawOnceSent() {} }))

it('tells the live updates of each good start, and drops what a service worker kept, with one reload', async () => {
  vi.spyOn(Capacitor, 'isNativePlatform').mockReturnValue(true)
  const reload = vi.fn()
  vi.stubGlobal('location', { ...window.location, reload })
  const registrations = [{ unregister: vi.fn().mockRejectedValue(new Error('Busy')) }, { unregister: vi.fn() }]
  const deleteCache = vi.fn(async () => true)
  Object.defineProperty(navigator, 'serviceWorker', {
    value: { getRegistrations: async () => registrations },
    configurable: true,
  })
  vi.stubGlobal('caches', { keys: async () => ['earlier-files', 'tiles'], delete: deleteCache })
  for (const start of [1, 2]) {
    startNativeShell()
    await vi.waitFor(() => {
      expect(ready).toHaveBeenCalledTimes(start)
      expect(registrations[1]?.unregister).toHaveBeenCalledTimes(start)
      expect(deleteCache).toHaveBeenCalledTimes(2 * start)
    })
  }
  await new Promise((done) => setTimeout(done))
  expect(reload).toHaveBeenCalledTimes(1)
})
