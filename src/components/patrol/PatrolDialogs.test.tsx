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
  ['is there', null, 1],
  // Its officer may lie at the post, and be looked for.
  ['lies at home while the end of a silent watch is asked for', 1000, 0],
])('a phone with an open sheet %s', (_, forgottenSince, count) => {
  patrol.takeUpPatrol.mockClear()
  const view = { showTextNoteModal: true, logs: [], forgottenSince } as unknown as GuardViewState
  const shift = { userId: 'o', site: { checkpoints: [] } as unknown as Site, shiftStartTime: 1, shiftId: 's' }
  render(<PatrolDialogs view={view} {...shift} endShift={vi.fn()} endWalk={vi.fn()} />, { wrapper: ToastProvider })
  expect(patrol.takeUpPatrol).toHaveBeenCalledTimes(count)
})
