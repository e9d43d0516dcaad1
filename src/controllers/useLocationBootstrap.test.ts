import { cleanup, renderHook } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { Phone } from '../testing/phone'
import { useLocationBootstrap } from './useLocationBootstrap'

const phone = new Phone()
await import('@capacitor/geolocation')
const countQuestions = () => phone.listCalls('Geolocation.requestPermissions').length

afterEach(() => {
  cleanup()
  phone.leave()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

it('leaves whoever has refused the position for good in peace until the app is opened again', async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true })
  const refused = { location: 'denied', coarseLocation: 'denied' }
  phone.answer('Geolocation.checkPermissions', refused)
  phone.answer('Geolocation.requestPermissions', () => {
    // Android pauses the app for each question, and goes on with it once the answer is there.
    setTimeout(() => phone.emit('appStateChange', { isActive: true }), 50)
    return refused
  })
  renderHook(useLocationBootstrap)
  await vi.waitFor(() => expect(phone.listHeardEvents()).toContain('appStateChange'))
  await vi.advanceTimersByTimeAsync(10_000)
  expect(countQuestions()).toBe(2)

  phone.emit('appStateChange', { isActive: false })
  phone.emit('appStateChange', { isActive: true })
  await vi.advanceTimersByTimeAsync(10_000)
  expect(countQuestions()).toBe(3)
})
