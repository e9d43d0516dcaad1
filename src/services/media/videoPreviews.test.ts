import { expect, it, vi } from 'vitest'
import { generateVideoThumbnail } from './videoPreviews'

it('makes a small picture on phones that load none before one is asked for', async () => {
  vi.spyOn(HTMLMediaElement.prototype, 'load').mockImplementation(() => {})
  vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockReturnValue({ drawImage: vi.fn() } as never)
  vi.spyOn(HTMLCanvasElement.prototype, 'toDataURL').mockReturnValue('data:image/jpeg;base64,AAAA')
  vi.spyOn(HTMLMediaElement.prototype, 'currentTime', 'set').mockImplementation(function (this: HTMLMediaElement) {
    this.dispatchEvent(new Event('seeked'))
  })
  vi.spyOn(HTMLMediaElement.prototype, 'src', 'set').mockImplementation(function (this: HTMLMediaElement) {
    queueMicrotask(() => this.dispatchEvent(new Event('loadedmetadata')))
  })
  expect(await generateVideoThumbnail('https://files.test/gate.mov')).toBe('data:image/jpeg;base64,AAAA')
})
