import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { PathPlaybackControls } from './PathPlaybackControls'

beforeEach(() => vi.useFakeTimers())
afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

it('plays a path to its end, and anew from there', () => {
  const pathPoints = [0, 1, 2].map((n) => ({ lat: 37.8 + n / 1000, lng: -122.3, timestamp: 1 + n * 60_000 }))
  const positions: number[] = []
  render(<PathPlaybackControls pathPoints={pathPoints} onPositionChange={(position) => positions.push(position)} />)
  for (const expected of [
    [0, 1, 2],
    [0, 1, 2, 0, 1, 2],
  ]) {
    fireEvent.click(screen.getByRole('button', { name: 'Play' }))
    // One second for each point: the next wait begins with the next drawing.
    for (let second = 0; second < 3; second++) act(() => void vi.advanceTimersByTime(1000))
    expect(positions).toEqual(expected)
  }
})
