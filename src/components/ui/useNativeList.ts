import { useEffect, useState } from 'react'
import { isNativeApp } from '../../utils/deviceDetection'

const QUERIES = ['(max-width: 768px)', '(pointer: coarse)']

/** Whether the platform's own selection list serves better than a drawn one: on phones and under a finger. */
export function useNativeList(): boolean {
  const [isNative, setIsNative] = useState(wantsNativeList)

  useEffect(() => {
    const queries = typeof window.matchMedia === 'function' ? QUERIES.map((query) => window.matchMedia(query)) : []
    const check = () => setIsNative(wantsNativeList())
    check()
    for (const query of queries) query.addEventListener('change', check)
    return () => {
      for (const query of queries) query.removeEventListener('change', check)
    }
  }, [])

  return isNative
}

function wantsNativeList(): boolean {
  if (isNativeApp()) return true
  if (typeof window === 'undefined' || typeof window.matchMedia !== 'function') return false
  return QUERIES.some((query) => window.matchMedia(query).matches)
}
