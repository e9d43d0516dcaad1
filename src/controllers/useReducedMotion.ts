import { useEffect, useState } from 'react'

const QUERY = '(prefers-reduced-motion: reduce)'

/** Whether the system asks for less motion; follows the setting. */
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
