import { fireEvent, render, screen } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { Sheet } from './Sheet'

it('asks before a finger that pulls the sheet down throws away what was typed', () => {
  vi.stubGlobal('matchMedia', () => Object.assign(new EventTarget(), { matches: false }))
  const onClose = vi.fn()
  render(
    <Sheet isForm title="Send Feedback" onClose={onClose}>
      <textarea aria-label="Message" />
    </Sheet>,
  )
  const bar = document.querySelector('.cursor-grab') as HTMLElement
  bar.setPointerCapture = () => {}
  const pull = () => {
    fireEvent.pointerDown(bar, { clientY: 100, pointerId: 1 })
    fireEvent.pointerMove(bar, { clientY: 250, pointerId: 1 })
    fireEvent.pointerUp(bar, { clientY: 250, pointerId: 1 })
  }
  fireEvent.input(screen.getByLabelText('Message'), { target: { value: 'The PDF of May 3 lacks two incidents' } })
  pull()
  expect(onClose).not.toHaveBeenCalled()
  fireEvent.click(screen.getByRole('button', { name: 'Discard' }))
  expect(onClose).toHaveBeenCalledOnce()
})
