import { useEffect, useState } from 'react'

/** A state that goes back to null after a while; each new value stays for the whole of it. */
export function useBriefState<Value>(durationMs: number) {
  const [value, setValue] = useState<Value | null>(null)
  useEffect(() => {
    if (value === null) return
    const timer = setTimeout(() => setValue(null), durationMs)
    return () => clearTimeout(timer)
  }, [value, durationMs])
  return [value, setValue] as const
}
