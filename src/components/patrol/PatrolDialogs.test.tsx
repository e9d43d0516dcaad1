import { cleanup, render } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import type { GuardViewState } from '../../controllers/useGuardView'
import { ToastProvider } from '../../providers/ToastProvider'
import type { Site } from '../../types/site'
import { PatrolDialogs } from './PatrolDialogs'

const patrol = vi.hoisted(() => ({ setWriting: vi.fn() }))
vi.mock('../../providers/PatrolProvider', () => ({ usePatrol: () => patrol }))
afterEach(cleanup)

test.each([
  ['is being written down', null, true],
  // The office may have ended the watch meanwhile.
  ['is only the question when a silent watch ended', 1000, false],
])('what stands in an open sheet stays where it %s', (_, forgottenSince, isWriting) => {
  const sheet = { showEndShiftSummary: true, logs: [], selfGuard: { path: [] }, forgottenSince }
  const shift = { userId: 'o', site: { checkpoints: [] } as unknown as Site, shiftStartTime: 1, shiftId: 's' }
  const view = sheet as unknown as GuardViewState
  render(<PatrolDialogs view={view} {...shift} endShift={vi.fn()} endWalk={vi.fn()} />, { wrapper: ToastProvider })
  expect(patrol.setWriting).toHaveBeenLastCalledWith(isWriting)
})
