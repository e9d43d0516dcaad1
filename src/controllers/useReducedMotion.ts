import { useEffect, useState } from 'react'

const QUERY = '(prefers-reduced-motion: reduce)'

/** Whether the system asks for less motion right now. */
export function prefersReducedMotion(): boolean {
  return window.matchMedia?.(QUERY).matches ?? false
}

/** The same for a screen, which follows the setting; false for the first drawing. */
export function useReducedMotion(): boolean {
  const [isReduced, setIsReduced] = useState(false)

  useEffect(() => {
    const query = window.matchMedia?.(QUERY)
    if (!query) return
    const follow = () => setIsReduced(query.matches)
    follow()
    query.addEventListener('change', follow)
    return () => query.removeEventListener('change', follow)
  }, [])

  return isReduced
}
