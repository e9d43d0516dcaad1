import { afterEach, beforeEach, expect, it, test, vi } from 'vitest'
import { requestLocationPermission } from '../../services/positionService'
import type { GpsStatusUpdate } from '../../types/gps'
import type { PositionError } from './locationControl'
import { UserLocation } from './userLocation'

vi.mock('../../services/positionService')

const fix = (accuracy: number, ageMs = 0) => ({ lat: 37.8, lng: -122.3, accuracy, takenAt: Date.now() - ageMs })

function createLocation() {
  const updates: GpsStatusUpdate[] = []
  const options = { trackUserLocation: true, minAccuracy: 100, isIndoorSite: false }
  const location = new UserLocation(options, { onChange: (update) => updates.push(update), onFix: () => {} })
  const source = { start: vi.fn(() => location.onStart()), end: vi.fn() }
  return { location, source, newest: () => updates.at(-1) }
}

beforeEach(() => {
  vi.useFakeTimers()
  vi.mocked(requestLocationPermission).mockResolvedValue('granted')
})
afterEach(() => vi.useRealTimers())

test.each<[PositionError, GpsStatusUpdate['status'], string]>([
  [{ code: 1, message: 'User denied Geolocation' }, 'permission_denied', 'User denied Geolocation'],
  [{ code: 2 }, 'unavailable', 'Location unavailable'],
  [{ code: 3, message: 'Late' }, 'timeout', 'Late'],
  [{ code: 9, message: 'Odd' }, 'error', 'Odd'],
  [{}, 'unavailable', 'Location unavailable'],
])('%o means %s', (error, status, text) => {
  const { location, newest } = createLocation()
  location.onError(error)
  expect(newest()).toMatchObject({ status, error: text })
})

it('gives up after 30 s without a fix, and still takes a late one', async () => {
  const { location, source, newest } = createLocation()
  location.follow(source)
  await vi.advanceTimersByTimeAsync(29_000)
  expect(newest()?.status).toBe('acquiring')
  await vi.advanceTimersByTimeAsync(1001)
  expect(newest()).toMatchObject({
    status: 'timeout',
    error: 'GPS is taking too long. Please check location permissions.',
  })
  location.onFix(fix(150))
  expect(newest()).toMatchObject({ status: 'weak_signal', accuracy: 150, error: null })
  location.grade({ minAccuracy: 500, isIndoorSite: true })
  expect(newest()?.status).toBe('locked')
})

it('asks again for a position that is too old, and gives up after 30 s', async () => {
  const { location, source, newest } = createLocation()
  location.follow(source)
  await vi.advanceTimersByTimeAsync(0)
  location.onFix(fix(20))
  location.onFix(fix(10, 31_000))
  expect(newest()).toMatchObject({ status: 'stale', accuracy: 20, error: 'Position is stale - refreshing...' })
  await vi.advanceTimersByTimeAsync(500)
  expect(source.start).toHaveBeenCalledTimes(2)
  expect(newest()?.status).toBe('acquiring')
  await vi.advanceTimersByTimeAsync(30_000)
  expect(newest()?.status).toBe('timeout')
})

it('does not look for the position of a person who refuses', async () => {
  vi.mocked(requestLocationPermission).mockResolvedValueOnce('denied').mockRejectedValueOnce(new Error('no plugin'))
  const { location, source, newest } = createLocation()
  location.follow(source)
  await vi.advanceTimersByTimeAsync(1000)
  expect(newest()?.error).toBe('Location permission is required to acquire GPS.')
  location.retry()
  await vi.advanceTimersByTimeAsync(1000)
  expect(newest()).toMatchObject({
    status: 'error',
    error: 'Could not verify location permission. Please try again.',
  })
  expect(source.start).not.toHaveBeenCalled()
  location.retry()
  await vi.advanceTimersByTimeAsync(1000)
  expect(source.start).toHaveBeenCalledOnce()
})
