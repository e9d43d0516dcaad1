import { cleanup, renderHook, waitFor } from '@testing-library/react'
import { afterEach, expect, it } from 'vitest'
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
