import { backendClient } from '../backendClient'

const TICK_MS = 1000
/** Only a longer gap between two ticks means that the machine slept. Hidden pages tick once a minute. */
const SLEEP_GAP_MS = { visible: 10_000, hidden: 90_000 }

let isWatching = false

/**
 * After sleep or a change of networks the old connection is dead, which the client itself would notice up to a minute
 * later. Here it is told at once; all live lists then hear of the break and catch up.
 */
export function renewConnectionAfterBreaks(): void {
  const realtime = backendClient?.realtime
  if (isWatching || !realtime) return
  isWatching = true

  async function renew() {
    if (!realtime?.getChannels().length) return
    await realtime.disconnect()
    if (navigator.onLine) realtime.connect()
  }
  window.addEventListener('online', () => void renew())
  window.addEventListener('offline', () => void renew())

  let lastTick = { time: Date.now(), wasHidden: document.hidden }
  setInterval(() => {
    const { time, wasHidden } = lastTick
    lastTick = { time: Date.now(), wasHidden: document.hidden }
    const longestGapMs = SLEEP_GAP_MS[wasHidden || document.hidden ? 'hidden' : 'visible']
    if (Date.now() - time > longestGapMs) void renew()
  }, TICK_MS)
}
