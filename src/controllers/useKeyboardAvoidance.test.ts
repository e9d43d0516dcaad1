import { renderHook } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { useKeyboardAvoidance } from './useKeyboardAvoidance'

afterEach(() => vi.unstubAllGlobals())

const nextFrame = () => new Promise(requestAnimationFrame)

it('tells the sheet how much of it the keyboard covers', async () => {
  const viewport = Object.assign(new EventTarget(), { height: window.innerHeight, offsetTop: 0 })
  vi.stubGlobal('visualViewport', viewport)
  const sheet = document.createElement('div')
  const { unmount } = renderHook(() => useKeyboardAvoidance({ current: sheet }))
  const cover = async (heightPx: number, offsetTop = 0) => {
    Object.assign(viewport, { height: window.innerHeight - heightPx - offsetTop, offsetTop })
    viewport.dispatchEvent(new Event('resize'))
    await nextFrame()
    return { height: sheet.style.getPropertyValue('--keyboard-height'), isOpen: sheet.className === 'keyboard-open' }
  }
  expect(await cover(80)).toEqual({ height: '0px', isOpen: false })
  expect(await cover(81, 40)).toEqual({ height: '81px', isOpen: true })
  expect(await cover(0)).toEqual({ height: '0px', isOpen: false })

  await cover(300)
  viewport.dispatchEvent(new Event('scroll'))
  unmount()
  await nextFrame()
  expect(sheet.style.getPropertyValue('--keyboard-height')).toBe('')
  expect(sheet.className).toBe('')
})
