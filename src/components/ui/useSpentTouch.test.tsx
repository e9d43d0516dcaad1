import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { useSpentTouch } from './useSpentTouch'

afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

function Sheet({ onSend }: { onSend: () => void }) {
  useSpentTouch()
  return (
    <button type="button" onClick={onSend}>
      Send
    </button>
  )
}

it('takes no second tap of a gloved finger for a press on what has just opened, or on what lay under it', () => {
  vi.useFakeTimers()
  const send = vi.fn()
  const tap = (target: HTMLElement, clientX = 100) => {
    fireEvent(target, new PointerEvent('pointerdown', { bubbles: true, clientX, pointerType: 'touch' }))
    fireEvent.click(target)
  }
  tap(document.body)
  const { unmount } = render(<Sheet onSend={send} />)
  const button = screen.getByRole('button')
  tap(button, 110)
  expect(send, 'the second hit').not.toHaveBeenCalled()
  tap(button, 200)
  expect(send, 'another spot answers at once').toHaveBeenCalledTimes(1)
  vi.advanceTimersByTime(400)
  tap(button, 200)
  expect(send, 'so does the same one after a moment').toHaveBeenCalledTimes(2)

  const below = vi.fn()
  document.body.onclick = below
  unmount()
  tap(document.body, 205)
  expect(below).not.toHaveBeenCalled()
  document.body.onclick = null
})
