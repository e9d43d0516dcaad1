import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { DraggableBottomSheet } from './DraggableBottomSheet'

afterEach(cleanup)

it('stays up under a finger that goes up, however high it rests', () => {
  const onExpandChange = vi.fn()
  render(<DraggableBottomSheet isOpen defaultExpanded title="Site" onExpandChange={onExpandChange} />)
  Object.defineProperty(screen.getByRole('region', { name: 'Site' }), 'offsetHeight', { value: window.innerHeight })
  const handle = screen.getByText('Site')
  fireEvent.touchStart(handle, { touches: [{ clientY: 100 }] })
  fireEvent.touchMove(handle, { touches: [{ clientY: 60 }] })
  fireEvent.touchEnd(handle)
  expect(onExpandChange).toHaveBeenLastCalledWith(true)
})

it.each([
  { from: 'collapsed', pullUpPx: 50, isExpanded: false },
  { from: 'collapsed', pullUpPx: 51, isExpanded: true },
  { from: 'expanded', pullUpPx: -50, isExpanded: true },
  { from: 'expanded', pullUpPx: -51, isExpanded: false },
])('rests $from, is pulled by $pullUpPx px: expanded $isExpanded', ({ from, pullUpPx, isExpanded }) => {
  const onExpandChange = vi.fn()
  render(
    <DraggableBottomSheet isOpen defaultExpanded={from === 'expanded'} title="Site" onExpandChange={onExpandChange} />,
  )
  const panel = screen.getByRole('region', { name: 'Site' })
  Object.defineProperty(panel, 'offsetHeight', { value: 300 })
  const handle = screen.getByText('Site')

  fireEvent.touchStart(handle, { touches: [{ clientY: 400 }] })
  fireEvent.touchMove(handle, { touches: [{ clientY: 400 - pullUpPx }] })
  expect(panel.style.height).toContain(`${pullUpPx}px`)
  fireEvent.touchEnd(handle)
  expect(onExpandChange).toHaveBeenLastCalledWith(isExpanded)
  expect(panel.style.height).toContain('0px')
})
