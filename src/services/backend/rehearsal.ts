/** While a made-up officer patrols, nothing is written: neither at the backend nor into the offline queue. */
let isRunning = false

/** Until the returned operation is called. */
export function startRehearsal(): () => void {
  isRunning = true
  return () => {
    isRunning = false
  }
}

export function isRehearsing(): boolean {
  return isRunning
}
