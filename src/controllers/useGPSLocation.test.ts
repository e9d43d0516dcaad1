import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { ensureLocationPermission } from './useGPSLocation'

const dialog = vi.hoisted(() => ({ checkPermissions: vi.fn(), requestPermissions: vi.fn() }))
vi.mock('@capacitor/geolocation', () => ({ Geolocation: dialog }))

const answer = (location: string, coarseLocation = location) => ({ location, coarseLocation })

beforeEach(() => {
  vi.stubGlobal('Capacitor', { isNativePlatform: () => true })
  dialog.checkPermissions.mockReset().mockResolvedValue(answer('prompt'))
  dialog.requestPermissions.mockReset()
})

afterEach(() => vi.unstubAllGlobals())

it.each([
  [answer('granted'), { granted: true, status: 'granted' }],
  [answer('denied', 'granted'), { granted: true, status: 'granted' }],
  [answer('denied'), { granted: false, status: 'denied', message: 'Location permission denied' }],
  [
    answer('prompt-with-rationale'),
    { granted: false, status: 'prompt-with-rationale', message: 'Location permission denied' },
  ],
])('after the answer %o', async (choice, permission) => {
  dialog.requestPermissions.mockResolvedValue(choice)
  expect(await ensureLocationPermission()).toEqual(permission)
})

it('shows no dialog for a position that is allowed already, and none in a browser', async () => {
  dialog.checkPermissions.mockResolvedValue(answer('granted'))
  expect(await ensureLocationPermission()).toEqual({ granted: true, status: 'granted' })
  vi.stubGlobal('Capacitor', undefined)
  expect(await ensureLocationPermission()).toEqual({ granted: true, status: 'granted' })
  expect(dialog.checkPermissions).toHaveBeenCalledTimes(1)
  expect(dialog.requestPermissions).not.toHaveBeenCalled()
})

it('says when the phone could not be asked', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  dialog.checkPermissions.mockRejectedValue(new Error('Location services are off'))
  expect(await ensureLocationPermission()).toEqual({
    granted: false,
    status: 'denied',
    message: 'Error checking permissions',
  })
})
