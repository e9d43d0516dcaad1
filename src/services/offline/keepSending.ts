import { watchPage } from './offlineEvents'

const FIRST_PAUSE_MS = 10_000
const LONGEST_PAUSE_MS = 300_000

/**
 * Sends what waits on the device, for as long as the page lives: now, on each connection and sign-in, at the given event
 * of the window, and after ever longer pauses while `send` resolves to false.
 */
export function keepSending(send: () => Promise<boolean>, waitingEvent: string, signal: AbortSignal): void {
  let pauseMs = FIRST_PAUSE_MS
  let timer: ReturnType<typeof setTimeout> | undefined

  async function attempt() {
    clearTimeout(timer)
    const isDone = await send()
    if (isDone || signal.aborted) return
    clearTimeout(timer)
    timer = setTimeout(() => void attempt(), pauseMs)
    pauseMs = Math.min(pauseMs * 2, LONGEST_PAUSE_MS)
  }
  function start() {
    pauseMs = FIRST_PAUSE_MS
    void attempt()
  }
  watchPage(signal, { onLeave: () => {}, onConnection: start, onSignIn: start })
  window.addEventListener(waitingEvent, start, { signal })
  signal.addEventListener('abort', () => clearTimeout(timer))
  start()
}
