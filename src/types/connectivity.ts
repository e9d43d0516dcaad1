export type ConnectionQuality = 'excellent' | 'good' | 'fair' | 'poor' | 'offline'

/** Whether the backend answers, and how fast; the browser itself only knows whether some network is up. */
export interface ConnectivityStatus {
  isOnline: boolean
  quality: ConnectionQuality
  /** From request to answer in the last probe that succeeded. */
  latencyMs: number | null
  /** Time of the last change in ms. */
  lastCheck: number
  /** Since the last probe that succeeded. */
  consecutiveFailures: number
}
