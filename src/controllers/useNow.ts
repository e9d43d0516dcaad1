import { useEffect, useState } from 'react'

const TICK_MS = 5000

/** The time, for ages and countdowns (ms): the device's, or the backend's by `readTime`. */
export function useNow(tickMs = TICK_MS, read = Date.now): number {
  const [now, setNow] = useState(read)
  useEffect(() => {
    const timer = setInterval(() => setNow(read()), tickMs)
    return () => clearInterval(timer)
  }, [tickMs, read])
  return now
}
