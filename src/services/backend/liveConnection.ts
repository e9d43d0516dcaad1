import { backendClient } from '../backendClient'

const TICK_MS = 2000
/** Hidden pages tick once a minute: only a longer gap means that the machine slept. */
const SLEEP_GAP_MS = 90_000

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

  let lastTick = Date.now()
  setInterval(() => {
    const gapMs = Date.now() - lastTick
    lastTick = Date.now()
    if (gapMs > SLEEP_GAP_MS) void renew()
  }, TICK_MS)
}
