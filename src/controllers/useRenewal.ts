import { useEffect, useEffectEvent } from 'react'
import { MINUTE_MS } from '../config/constants'

/** Renews what a sheet knows each minute, or as often as given, and as soon as the phone is taken out again. */
export function useRenewal(renew: () => unknown, isOn = true, intervalMs = MINUTE_MS): void {
  const renewVisible = useEffectEvent(() => void (document.visibilityState === 'visible' && renew()))
  useEffect(() => {
    if (!isOn) return
    const run = () => renewVisible()
    const timer = setInterval(run, intervalMs)
    document.addEventListener('visibilitychange', run)
    return () => {
      clearInterval(timer)
      document.removeEventListener('visibilitychange', run)
    }
  }, [isOn, intervalMs])
}
