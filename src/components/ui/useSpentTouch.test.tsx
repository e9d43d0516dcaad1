import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { useState } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { Sheet } from './Sheet'

const press = vi.fn()

function Screen() {
  const [isOpen, setIsOpen] = useState(true)
  return (
    <>
      <button type="button" onClick={press}>
        Start walk
      </button>
      {isOpen && <Sheet title="Check-in" onClose={() => setIsOpen(false)} />}
    </>
  )
}

function tap(target: Element, clientX: number) {
  const touch = { clientX, clientY: 800, pointerType: 'touch', bubbles: true }
  for (const type of ['pointerdown', 'pointerup', 'click'])
    fireEvent(target, Object.assign(new MouseEvent(type, touch), { pointerType: 'touch' }))
}

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['performance', 'setTimeout', 'clearTimeout'] })
  press.mockClear()
})
afterEach(() => {
  cleanup()
  vi.runAllTimers()
  vi.useRealTimers()
})

test.each([
  ['the second touch at the same spot', 210, 300, 0],
  ['a touch elsewhere', 300, 10, 1],
  ['the next touch at the same spot', 210, 360, 1],
])('after a dialog has closed, %s counts so often', (_, clientX, pauseMs, count) => {
  render(<Screen />)
  tap(screen.getByRole('button', { name: 'Close' }), 200)
  expect(screen.queryByRole('dialog')).toBeNull()
  vi.advanceTimersByTime(pauseMs)
  tap(screen.getByText('Start walk'), clientX)
  expect(press).toHaveBeenCalledTimes(count)
})
