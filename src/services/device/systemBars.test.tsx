import { act, cleanup, renderHook } from '@testing-library/react'
import { afterAll, expect, it, vi } from 'vitest'
import { Phone } from '../../testing/phone'

const phone = new Phone()
const { ThemeProvider, useTheme } = await import('../../providers/ThemeProvider')

afterAll(() => {
  cleanup()
  phone.leave()
})

it("keeps the phone's clock and battery readable above the app, whatever the phone's own theme is", async () => {
  const readStyles = () => phone.listCalls('SystemBars.setStyle').map((options) => (options as { style: string }).style)
  const { result } = renderHook(useTheme, { wrapper: ThemeProvider })
  await vi.waitFor(() => expect(readStyles().at(-1)).toBe('DARK'))
  act(() => result.current.toggleTheme())
  await vi.waitFor(() => expect(readStyles().at(-1)).toBe('LIGHT'))
})
