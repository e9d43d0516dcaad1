import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { Phone } from '../testing/phone'
import { ensureLocationPermission } from './useGPSLocation'

const answer = (location: string, coarseLocation = location) => ({ location, coarseLocation })

let phone: Phone

beforeEach(() => {
  phone = new Phone()
  phone.answer('Geolocation.checkPermissions', answer('prompt'))
})

afterEach(() => phone.leave())

it.each([
  [answer('granted'), { granted: true, status: 'granted' }],
  [answer('denied', 'granted'), { granted: true, status: 'granted' }],
  [answer('denied'), { granted: false, status: 'denied', message: 'Location permission denied' }],
  [
    answer('prompt-with-rationale'),
    { granted: false, status: 'prompt-with-rationale', message: 'Location permission denied' },
  ],
])('after the answer %o', async (choice, permission) => {
  phone.answer('Geolocation.requestPermissions', choice)
  expect(await ensureLocationPermission()).toEqual(permission)
})

it('shows no dialog for a position that is allowed already, and none in a browser', async () => {
  phone.answer('Geolocation.checkPermissions', answer('granted'))
  expect(await ensureLocationPermission()).toEqual({ granted: true, status: 'granted' })
  phone.leave()
  expect(await ensureLocationPermission()).toEqual({ granted: true, status: 'granted' })
  expect(phone.calls).toEqual([['Geolocation.checkPermissions', undefined]])
})

it('says when the phone could not be asked', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  phone.answer('Geolocation.checkPermissions', new Error('Location services are off'))
  expect(await ensureLocationPermission()).toEqual({
    granted: false,
    status: 'denied',
    message: 'Error checking permissions',
  })
})
