import { useEffect, useState } from 'react'

interface BatteryManager extends EventTarget {
  /** From 0 to 1. */
  level: number
  charging: boolean
}

export interface BatteryStatus {
  /** Percent; null where the device does not tell, as no iPhone does. */
  level: number | null
  charging: boolean
  supported: boolean
}

export function useBatteryStatus(): BatteryStatus {
  const [status, setStatus] = useState<BatteryStatus>({ level: null, charging: false, supported: true })

  useEffect(() => {
    const listeners = new AbortController()
    const giveUp = () => setStatus((known) => ({ ...known, supported: false }))
    const { getBattery } = navigator as { getBattery?: () => Promise<BatteryManager> }
    if (!getBattery) {
      giveUp()
      return
    }
    getBattery.call(navigator).then((battery) => {
      const read = () =>
        setStatus({ level: Math.round(battery.level * 100), charging: battery.charging, supported: true })
      if (listeners.signal.aborted) return
      read()
      battery.addEventListener('levelchange', read, { signal: listeners.signal })
      battery.addEventListener('chargingchange', read, { signal: listeners.signal })
    }, giveUp)
    return () => listeners.abort()
  }, [])

  return status
}
