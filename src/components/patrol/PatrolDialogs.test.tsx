import { cleanup, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import type { GuardViewState } from '../../controllers/useGuardView'
import { ToastProvider } from '../../providers/ToastProvider'
import type { Site } from '../../types/site'
import { PatrolDialogs } from './PatrolDialogs'

const patrol = vi.hoisted(() => ({ setWriting: vi.fn(), takeUpPatrol: vi.fn() }))
vi.mock('../../providers/PatrolProvider', () => ({ usePatrol: () => patrol }))
vi.mock('./PatrolTour', () => ({ PatrolTour: () => 'The tour' }))
vi.mock('../fieldTools/TextNoteModal', () => ({ TextNoteModal: () => 'A note' }))
afterEach(cleanup)

function draw(view: Partial<GuardViewState>, isTourRunning = false) {
  const shift = { userId: 'o', site: { checkpoints: [] } as unknown as Site, shiftStartTime: 1, shiftId: 's' }
  const tour = { isRunning: isTourRunning, complete: vi.fn() }
  const tools = (
    <PatrolDialogs view={view as GuardViewState} {...{ ...shift, tour }} endShift={vi.fn()} endWalk={vi.fn()} />
  )
  return render(tools, { wrapper: ToastProvider })
}

test.each([
  ['is there', null, 1],
  // Its officer may lie at the post, and be looked for.
  ['lies at home while the end of a silent watch is asked for', 1000, 0],
])('a phone with an open sheet %s', (_, forgottenSince, count) => {
  patrol.takeUpPatrol.mockClear()
  draw({ showTextNoteModal: true, logs: [], forgottenSince })
  expect(patrol.takeUpPatrol).toHaveBeenCalledTimes(count)
})

test('the tour waits until the officer has closed the sheet', async () => {
  const sheet = draw({ showTextNoteModal: true, logs: [] }, true)
  await screen.findByText('A note')
  expect(screen.queryByText('The tour')).toBeNull()
  sheet.unmount()
  draw({ showTextNoteModal: false, logs: [] }, true)
  await screen.findByText('The tour')
})
