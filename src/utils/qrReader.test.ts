import { afterEach, expect, it, vi } from 'vitest'
import { QrReader } from './qrReader'

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

it('opens another decoder when the first one never answers, and has it at hand for the next scanner', async () => {
  vi.useFakeTimers()
  let workers = 0
  class Decoder {
    onmessage = (_: object) => {}
    private readonly isDeaf = ++workers === 1
    postMessage = () => void (this.isDeaf || this.onmessage({ data: { text: 'gate' } }))
    terminate() {}
  }
  vi.stubGlobal('Worker', Decoder)
  vi.stubGlobal('VideoFrame', class {})
  const reader = new QrReader()
  const video = document.createElement('video')
  const first = expect(reader.read(video)).rejects.toThrow()
  await vi.advanceTimersByTimeAsync(10_000)
  await first
  expect(await reader.read(video)).toBe('gate')
  expect([await new QrReader().read(video), workers]).toEqual(['gate', 2])
})
