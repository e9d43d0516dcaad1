import { act, cleanup, fireEvent, renderHook } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { MINUTE_MS } from '../config/constants'
import { useEmergencyAudio } from './useEmergencyAudio'

let isTouched = false
const heard = vi.fn()

/** As in Safari and on iPads: it starts within a touch alone, and goes on by itself from then on. */
class StrictContext {
  state = 'suspended'
  currentTime = 0
  private volume = { value: 0 }
  constructor() {
    void this.resume()
  }
  async resume() {
    if (isTouched) this.state = 'running'
  }
  async close() {
    this.state = 'closed'
  }
  createGain = () => ({ gain: this.volume, connect: (next: unknown) => next, disconnect() {} })
  createOscillator = () => ({
    frequency: { setValueAtTime() {}, exponentialRampToValueAtTime() {} },
    connect: (next: unknown) => next,
    start: () => this.state === 'running' && this.volume.value > 0 && heard(),
    stop() {},
  })
}

beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('AudioContext', StrictContext)
})
afterEach(() => {
  cleanup()
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

it('sounds hours after the last touch, also where browsers start a sound within a touch alone', async () => {
  const { result } = renderHook(useEmergencyAudio)
  isTouched = true
  fireEvent.click(document.body)
  isTouched = false
  await act(() => vi.advanceTimersByTimeAsync(120 * MINUTE_MS))
  result.current.playSiren()
  expect([result.current.isMuted, heard.mock.calls.length]).toEqual([false, 1])
})
