import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { Mic } from 'lucide-react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { ActionCentre } from './ActionBar'

beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

const PRESSES = {
  finger: {
    down: (button: Element) => fireEvent.pointerDown(button),
    up: (button: Element) => fireEvent.pointerUp(button),
  },
  'space key': {
    down: (button: Element) => fireEvent.keyDown(button, { key: ' ' }),
    up: (button: Element) => fireEvent.keyUp(button, { key: ' ' }),
  },
}

it.each([
  { by: 'finger', ms: 400, taps: 1, holds: 0 },
  { by: 'finger', ms: 600, taps: 0, holds: 1 },
  { by: 'space key', ms: 400, taps: 1, holds: 0 },
  { by: 'space key', ms: 600, taps: 0, holds: 1 },
] as const)('a $by of $ms ms: $taps taps, $holds holds', ({ by, ms, taps, holds }) => {
  const onTap = vi.fn()
  const onHold = vi.fn()
  const { rerender } = render(<ActionCentre icon={Mic} label="Note" onTap={onTap} onHold={onHold} />)
  const button = screen.getByRole('button', { name: 'Note' })

  PRESSES[by].down(button)
  vi.advanceTimersByTime(ms)
  expect(onHold).toHaveBeenCalledTimes(holds)
  PRESSES[by].up(button)
  // What the browser sends after a pointer.
  if (by === 'finger') fireEvent.click(button, { detail: 1 })
  expect([onTap.mock.calls.length, onHold.mock.calls.length]).toEqual([taps, holds])

  rerender(<ActionCentre icon={Mic} label="Note" onTap={onTap} onHold={onHold} isBusy />)
  PRESSES[by].down(button)
  vi.advanceTimersByTime(600)
  PRESSES[by].up(button)
  expect([onTap.mock.calls.length, onHold.mock.calls.length]).toEqual([taps, holds])
})

it('takes the next tap after a finger that was lifted from the sheet it had opened', () => {
  const onTap = vi.fn()
  const { getByRole } = render(<ActionCentre icon={Mic} label="Note" onTap={onTap} onHold={() => {}} />)
  const button = getByRole('button')
  fireEvent.pointerDown(button)
  vi.advanceTimersByTime(600)
  fireEvent.pointerUp(document.body)

  fireEvent.pointerDown(button)
  fireEvent.pointerUp(button)
  expect(onTap).toHaveBeenCalledOnce()
})
