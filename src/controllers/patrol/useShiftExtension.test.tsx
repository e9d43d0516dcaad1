import { act, cleanup, renderHook } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { HOUR_MS } from '../../config/constants'
import { ToastProvider } from '../../providers/ToastProvider'
import { requestShiftExtension } from '../../services/shiftService'
import { useShiftExtension } from './useShiftExtension'

vi.mock('../../services/adminAlertService')
vi.mock('../../services/shiftService')
vi.mock('../../providers/PatrolProvider', () => ({ usePatrol: () => ({ activeSite: { id: 'mill', name: 'Mill' } }) }))
afterEach(cleanup)

it.each([
  ['of an officer who is at work is extended', null, null, true],
  ['in which little happens is extended', 3, null, true],
  ['in which nothing happened half the night is extended', 7, 0.5, true],
  ['that was forgotten yesterday has to be ended first', 21, 10, false],
])('a watch %s', async (_, silentHours, lockedHours, isExtended) => {
  vi.mocked(requestShiftExtension).mockReset().mockResolvedValue(true)
  const view = {
    ...{ addLog: vi.fn(), applyOverride: vi.fn(), setShowEndShiftSummary: vi.fn() },
    ...{
      currentLocation: null,
      shiftLimits: { overrideUntil: null, lockedAt: lockedHours && Date.now() - lockedHours * HOUR_MS },
    },
    forgottenSince: silentHours && Date.now() - silentHours * HOUR_MS,
  } as unknown as Parameters<typeof useShiftExtension>[2]
  const user = { id: 'ann', name: 'Ann', role: 'GUARD', organizationId: 'agency' } as const
  const { result } = renderHook(() => useShiftExtension(user, 'shift', view), { wrapper: ToastProvider })
  await act(() => result.current.run())
  expect(requestShiftExtension).toHaveBeenCalledTimes(isExtended ? 1 : 0)
  expect(view.setShowEndShiftSummary).toHaveBeenCalledTimes(isExtended ? 0 : 1)
})
