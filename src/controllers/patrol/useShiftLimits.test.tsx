import { cleanup, renderHook, waitFor } from '@testing-library/react'
import { afterEach, expect, it } from 'vitest'
import { HOUR_MS } from '../../config/constants'
import { backend, signIn } from '../../testing/backend'
import { addShift, findPerson } from '../../testing/rows'
import { useShiftLimits } from './useShiftLimits'

afterEach(cleanup)

it('has the limits of its own shift', async () => {
  await signIn('officer')
  const officer = await findPerson('officer')
  const startTime = Date.now()
  const shiftId = await addShift(officer, startTime)
  await backend.sql('update shifts set soft_limit_minutes = 360 where id = $1', [shiftId])
  // One that an administrator began before and left open.
  await addShift(officer, startTime + 1)
  const { result } = renderHook(() => useShiftLimits(officer.id, startTime, shiftId))
  await waitFor(() => expect(result.current.shiftLimits.softLimitMinutes).toBe(360), { timeout: 5000 })
})

it('expects the lock by itself where the network went after the limits were read', async () => {
  await signIn('officer')
  const startTime = Date.now() - 13 * HOUR_MS
  const shiftId = await addShift(await findPerson('officer'), startTime)
  const { result } = renderHook(() => useShiftLimits('nobody', startTime, shiftId))
  await waitFor(() => expect(result.current.areLimitsKnown).toBe(true), { timeout: 5000 })
  expect(result.current.shiftLimits.lockedAt).toBe(startTime + 12.25 * HOUR_MS)
})

it('offers more time, too, before the lock at the end of an extension', async () => {
  await signIn('officer')
  const startTime = Date.now() - 15 * HOUR_MS
  const shiftId = await addShift(await findPerson('officer'), startTime)
  await backend.sql("update shifts set override_until = now() - interval '5 minutes' where id = $1", [shiftId])
  const { result } = renderHook(() => useShiftLimits('nobody', startTime, shiftId))
  await waitFor(() => expect(result.current.areLimitsKnown).toBe(true), { timeout: 5000 })
  expect(result.current.shiftLimits).toMatchObject({ isOvertime: true, lockedAt: null })
})
