import { cleanup, render } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import type { GuardViewState } from '../../controllers/useGuardView'
import { ToastProvider } from '../../providers/ToastProvider'
import type { Site } from '../../types/site'
import { PatrolDialogs } from './PatrolDialogs'

const patrol = vi.hoisted(() => ({ setWriting: vi.fn(), takeUpPatrol: vi.fn() }))
vi.mock('../../providers/PatrolProvider', () => ({ usePatrol: () => patrol }))
afterEach(cleanup)

test.each([
  ['is there, and what is being written stays', null, true],
  // Its officer may lie at the post, and be looked for; or the office has ended the watch meanwhile.
  ['lies at home while the end of a silent watch is asked for', 1000, false],
])('a phone with an open sheet %s', (_, forgottenSince, isThere) => {
  patrol.takeUpPatrol.mockClear()
  const sheet = { showEndShiftSummary: true, logs: [], selfGuard: { path: [] }, forgottenSince }
  const shift = { userId: 'o', site: { checkpoints: [] } as unknown as Site, shiftStartTime: 1, shiftId: 's' }
  const view = sheet as unknown as GuardViewState
  render(<PatrolDialogs view={view} {...shift} endShift={vi.fn()} endWalk={vi.fn()} />, { wrapper: ToastProvider })
  expect(patrol.setWriting).toHaveBeenLastCalledWith(isThere)
  expect(patrol.takeUpPatrol).toHaveBeenCalledTimes(isThere ? 1 : 0)
})
