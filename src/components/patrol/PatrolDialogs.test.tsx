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
  ['is there once something is written', { showTextNoteModal: true }, true, 1],
  // On a post's tablet, the watch may be that of an officer who works elsewhere by now.
  ['may be another one where only the end is asked for, which stays', { showEndShiftSummary: true }, true, 0],
  // Its officer may lie at the post, and be looked for; or the office has ended the watch meanwhile.
  ['lies at home by the end of a silent watch', { showEndShiftSummary: true, forgottenSince: 1000 }, false, 0],
])('a phone with an open sheet %s', (_, sheet, isWriting, takeovers) => {
  patrol.takeUpPatrol.mockClear()
  const shift = { userId: 'o', site: { checkpoints: [] } as unknown as Site, shiftStartTime: 1, shiftId: 's' }
  const view = { logs: [], selfGuard: { path: [] }, forgottenSince: null, ...sheet } as unknown as GuardViewState
  render(<PatrolDialogs view={view} {...shift} endShift={vi.fn()} endWalk={vi.fn()} />, { wrapper: ToastProvider })
  expect(patrol.setWriting).toHaveBeenLastCalledWith(isWriting)
  expect(patrol.takeUpPatrol).toHaveBeenCalledTimes(takeovers)
})
