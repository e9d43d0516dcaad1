import { cleanup, renderHook, waitFor } from '@testing-library/react'
import { afterEach, expect, it } from 'vitest'
import { backend, signIn } from '../../testing/backend'
import { findPerson, readRow } from '../../testing/rows'
import { useShiftLimits } from './useShiftLimits'

afterEach(cleanup)

it('has the limits of a shift that is recorded after the patrol has begun', async () => {
  await signIn('officer')
  const { id: userId, organizationId } = await findPerson('officer')
  await backend.sql('delete from shifts where user_id = $1', [userId])
  const startTime = Date.now()
  const { result, rerender } = renderHook(({ shiftId }) => useShiftLimits(userId, startTime, shiftId), {
    initialProps: { shiftId: null as string | null },
  })
  expect(result.current.softLimitMinutes).toBe(480)
  const { id: shiftId } = await readRow<{ id: string }>(
    `insert into shifts (organization_id, user_id, status, start_time, soft_limit_minutes)
     values ($1, $2, 'ACTIVE', now(), 360) returning id`,
    [organizationId, userId],
  )
  rerender({ shiftId })
  await waitFor(() => expect(result.current.softLimitMinutes).toBe(360), { timeout: 5000 })
})
