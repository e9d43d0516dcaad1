import { RealtimeClient } from '@supabase/realtime-js'
import { BACKEND_ANON_KEY, BACKEND_URL, type BackendClient, backendClient } from '../backendClient'

const TICK_MS = 5000
/** Only a longer gap between two ticks means that the machine slept. Hidden pages tick once a minute. */
const SLEEP_GAP_MS = { visible: 15_000, hidden: 90_000 }

/**
 * The connection by which the backend tells of changes; null in mock mode. It opens with its first channel. Wait for
 * `setAuth` before: a channel that is joined without the person's token hears nothing for as long as it stands.
 */
export const liveClient = backendClient && createLiveClient(backendClient)

function createLiveClient({ auth }: BackendClient): RealtimeClient {
  const client = new RealtimeClient(`${BACKEND_URL.replace('http', 'ws')}/realtime/v1`, {
    params: { apikey: BACKEND_ANON_KEY },
    async accessToken() {
      const { data, error } = await auth.getSession()
      // It then keeps the last one, and joins again until that is renewed. As nobody it would join, and hear nothing.
      if (error) throw error
      return data.session?.access_token ?? BACKEND_ANON_KEY
    },
  })
  auth.onAuthStateChange(() => void client.setAuth())
  renewAfterBreaks(client)
  return client
}

/**
 * After sleep or a change of networks the old connection is dead, which the client itself would notice up to a minute
 * later. Here it is told at once; all live lists then hear of the break and catch up.
 */
function renewAfterBreaks(client: RealtimeClient): void {
  async function renew() {
    if (client.getChannels().length === 0) return
    await client.disconnect()
    if (navigator.onLine) client.connect()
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
