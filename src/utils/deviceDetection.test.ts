import { afterEach, expect, it, vi } from 'vitest'
import { isAndroidDevice, isNativeApp } from './deviceDetection'

afterEach(() => vi.unstubAllGlobals())

it('asks the native bridge, and takes a failing one for a browser', () => {
  expect(isNativeApp()).toBe(false)
  vi.stubGlobal('Capacitor', { isNativePlatform: () => true })
  expect(isNativeApp()).toBe(true)
  vi.stubGlobal('Capacitor', {
    isNativePlatform: () => {
      throw new Error('Bridge not ready')
    },
  })
  expect(isNativeApp()).toBe(false)
})

it('knows an Android device by its browser', () => {
  expect(isAndroidDevice()).toBe(false)
  vi.stubGlobal('window', { navigator: { userAgent: 'Mozilla/5.0 (Linux; ANDROID 15)' } })
  expect(isAndroidDevice()).toBe(true)
  vi.stubGlobal('window', undefined)
  expect(isAndroidDevice()).toBe(false)
})
