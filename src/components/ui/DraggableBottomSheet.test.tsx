import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { DraggableBottomSheet } from './DraggableBottomSheet'

afterEach(cleanup)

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
