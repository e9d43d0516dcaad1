import { act, cleanup, renderHook } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { ThemeProvider, useTheme } from './ThemeProvider'

afterEach(() => {
  cleanup()
  localStorage.clear()
})

const start = () => renderHook(useTheme, { wrapper: ThemeProvider }).result

it.each([
  { name: 'the first start', stored: {}, theme: 'dark', left: { tq_theme: 'dark' } },
  { name: 'the key of earlier versions', stored: { theme: 'light' }, theme: 'light', left: { tq_theme: 'light' } },
  {
    name: 'both keys',
    stored: { tq_theme: 'dark', theme: 'light' },
    theme: 'dark',
    left: { tq_theme: 'dark', theme: 'light' },
  },
  { name: 'an unknown theme', stored: { tq_theme: 'blue' }, theme: 'blue', left: { tq_theme: 'blue' } },
])('starts with $name', ({ stored, theme, left }) => {
  for (const [key, value] of Object.entries(stored)) localStorage.setItem(key, value)
  const result = start()
  expect(result.current.theme).toBe(theme)
  expect(document.documentElement.classList.contains('dark')).toBe(theme === 'dark')
  expect({ ...localStorage }).toEqual(left)
})

it('toggles: dark becomes light, anything else becomes dark', () => {
  localStorage.setItem('tq_theme', 'blue')
  const result = start()
  for (const theme of ['dark', 'light', 'dark']) {
    act(() => result.current.toggleTheme())
    expect(result.current.theme).toBe(theme)
    expect(localStorage.getItem('tq_theme')).toBe(theme)
    expect(document.documentElement.classList.contains('dark')).toBe(theme === 'dark')
  }
})

it('changes the theme although the device has no room to store it', () => {
  const result = start()
  vi.spyOn(localStorage, 'setItem').mockImplementationOnce(() => {
    throw new DOMException('Full', 'QuotaExceededError')
  })
  act(() => result.current.toggleTheme())
  expect(result.current.theme).toBe('light')
})
