import { createContext, type ReactNode, useContext, useEffect, useMemo, useState } from 'react'
import { STORAGE_KEYS } from '../config/storageKeys'
import { isNativeApp } from '../utils/deviceDetection'

export const THEME_STORAGE_KEY = 'tq_theme'

export interface ThemeContextValue {
  /** "dark", or any other text for the light look. */
  theme: string
  toggleTheme: () => void
  setTheme: (theme: string) => void
}

const ThemeContext = createContext<ThemeContextValue | null>(null)

export function ThemeProvider({ children }: { children: ReactNode }) {
  const [theme, setTheme] = useState(() => {
    const stored = localStorage.getItem(THEME_STORAGE_KEY) ?? localStorage.getItem(STORAGE_KEYS.THEME) ?? 'dark'
    // Before the first paint, so that no frame shows the other theme.
    showTheme(stored)
    return stored
  })

  useEffect(() => {
    showTheme(theme)
    storeTheme(theme)
  }, [theme])

  const value = useMemo(
    () => ({
      theme,
      setTheme,
      toggleTheme: () => setTheme((current) => (current === 'dark' ? 'light' : 'dark')),
    }),
    [theme],
  )
  return <ThemeContext value={value}>{children}</ThemeContext>
}

export function useTheme(): ThemeContextValue {
  const value = useContext(ThemeContext)
  if (!value) throw new Error('useTheme must be used within ThemeProvider')
  return value
}

function showTheme(theme: string): void {
  document.documentElement.classList.toggle('dark', theme === 'dark')
  if (isNativeApp()) void import('../services/device/systemBars').then((bars) => bars.matchSystemBars(theme === 'dark'))
}

function storeTheme(theme: string): void {
  try {
    const isFirst = localStorage.getItem(THEME_STORAGE_KEY) === null
    localStorage.setItem(THEME_STORAGE_KEY, theme)
    // Earlier versions kept the choice under another key.
    if (isFirst) localStorage.removeItem(STORAGE_KEYS.THEME)
  } catch {
    // A full device shows the theme until the next start. No error page stands above this provider.
  }
}
