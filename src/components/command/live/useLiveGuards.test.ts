import { act, renderHook, waitFor } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import * as guardsService from '../../../services/activeGuardService'
import { type TableWatch, watchTable } from '../../../services/backend/tableChanges'
import { getGpsQuality } from './gpsQuality'
import { useLiveGuards } from './useLiveGuards'

vi.mock('../../../services/backend/tableChanges')
vi.mock('../../../services/backendClient', async (load) => ({
  ...(await load<object>()),
  isBackendConfigured: () => true,
}))

const ann = { id: 'ann', name: 'Ann', status: 'ON_PATROL', batteryLevel: 80, assignedRoute: 'Mill' } as const
let watch: TableWatch<object>

beforeEach(() => {
  vi.mocked(watchTable).mockImplementation((given) => {
    watch = given as unknown as typeof watch
    return () => {}
  })
  vi.spyOn(guardsService, 'fetchActiveGuards').mockResolvedValue([ann])
})
afterEach(() => vi.useRealTimers())

const send = (row: object) => watch.onChange({ table: 'guards', eventType: 'UPDATE', new: row })

it('applies changes of known officers together, and asks again for one who comes on duty', async () => {
  const { result } = renderHook(() => useLiveGuards('org'))
  await waitFor(() => expect(result.current.guards).toEqual([ann]))
  vi.useFakeTimers()
  const row = { user_id: 'ann', status: 'ON_PATROL', site_name: 'Dock', battery_level: 70, current_location_lat: 5 }
  act(() => {
    send(row)
    send({ ...row, battery_level: 60, status: 'INCIDENT', current_location_lat: null })
  })
  expect(result.current.guards).toEqual([ann])
  act(() => void vi.advanceTimersByTime(500))
  expect(result.current.guards[0]).toMatchObject({
    name: 'Ann',
    status: 'INCIDENT',
    batteryLevel: 60,
    assignedRoute: 'Dock',
  })
  expect(result.current.guards[0]?.currentLocation).toBeUndefined()

  expect(guardsService.fetchActiveGuards).toHaveBeenCalledTimes(1)
  act(() => send({ ...row, user_id: 'bob' }))
  await act(async () => void vi.advanceTimersByTime(500))
  expect(guardsService.fetchActiveGuards).toHaveBeenCalledTimes(2)

  act(() => {
    send({ ...row, status: 'OFF_DUTY' })
    vi.advanceTimersByTime(500)
  })
  expect(result.current.guards).toEqual([])
})

it('keeps the officers when they cannot be read again', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const { result } = renderHook(() => useLiveGuards('org'))
  await waitFor(() => expect(result.current.guards).toEqual([ann]))
  vi.mocked(guardsService.fetchActiveGuards).mockRejectedValue(new Error('Overloaded'))
  await act(async () => watch.onStatus?.('TIMED_OUT'))
  expect(result.current).toMatchObject({
    guards: [ann],
    loadError: 'Failed to load guard data',
    realtimeStatus: 'error',
  })
})

it.each([
  [undefined, 'acquiring'],
  [0, 'excellent'],
  [10, 'excellent'],
  [30, 'good'],
  [100, 'moderate'],
  [500, 'poor'],
  [501, 'unusable'],
])('grades an accuracy of %s m as %s', (accuracy, quality) => expect(getGpsQuality(accuracy)).toBe(quality))
