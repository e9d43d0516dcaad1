import { createLogger } from '../config/logger'
import type { ConnectionQuality, ConnectivityStatus } from '../types/connectivity'
import { getErrorMessage } from '../utils/errors'
import { fetchFromBackend } from './backend/backendFetch'
import { allowSessionRenewal, BACKEND_ANON_KEY, BACKEND_URL, isBackendConfigured } from './backendClient'

const logger = createLogger('ConnectivityService')

export const CONNECTIVITY_CHECK_INTERVAL_MS = 10_000
export const CONNECTIVITY_TIMEOUT_MS = 8000
export const CONNECTIVITY_FAILURE_LIMIT = 3
/** Answers faster than this earn the grade; slower ones are "poor". */
export const LATENCY_THRESHOLDS_MS = { excellent: 100, good: 300, fair: 1000 } as const

/** Answers everybody without content; tells a lost network from a lost backend. */
const FALLBACK_URL = 'https://www.gstatic.com/generate_204'

type StatusListener = (status: ConnectivityStatus) => void

export class ConnectivityService {
  private status = readBrowserStatus()
  private heartbeatInterval: ReturnType<typeof setInterval> | null = null
  private readonly subscribers = new Set<StatusListener>()
  private isChecking = false
  private readonly browserListeners = new AbortController()

  constructor() {
    const { signal } = this.browserListeners
    window.addEventListener('online', () => this.noteOnline(), { signal })
    window.addEventListener('offline', () => this.noteOffline(), { signal })
    document.addEventListener('visibilitychange', () => this.noteVisibility(), { signal })
  }

  start(): void {
    if (this.heartbeatInterval) return
    logger.info('Starting connectivity heartbeat service')
    void this.checkConnectivity()
    this.heartbeatInterval = setInterval(() => void this.checkConnectivity(), CONNECTIVITY_CHECK_INTERVAL_MS)
  }

  stop(): void {
    if (!this.heartbeatInterval) return
    clearInterval(this.heartbeatInterval)
    this.heartbeatInterval = null
    logger.info('Stopped connectivity heartbeat service')
  }

  /** Calls the listener at once and after every probe; gives the way to end that. */
  subscribe(listener: StatusListener): () => void {
    this.subscribers.add(listener)
    notify(listener, this.getStatus())
    return () => void this.subscribers.delete(listener)
  }

  getStatus(): ConnectivityStatus {
    return { ...this.status }
  }

  /** Probes now, unless a probe is under way, and gives the status then known. */
  async forceCheck(): Promise<ConnectivityStatus> {
    await this.checkConnectivity()
    return this.getStatus()
  }

  /** Asks the backend for a sign of life; an error is one too. Never throws. */
  async checkConnectivity(): Promise<void> {
    if (this.isChecking) return
    // Mock mode has no backend to ask: the browser's word must do.
    if (!isBackendConfigured()) return this.updateStatus(readBrowserStatus())
    this.isChecking = true
    try {
      const headers = { apikey: BACKEND_ANON_KEY }
      this.noteAnswer(await measureAnswer((init) => fetchFromBackend(`${BACKEND_URL}/rest/v1/`, { ...init, headers })))
    } catch (error) {
      if (isAbort(error)) logger.debug('Heartbeat check timed out')
      else logger.warn('Heartbeat check failed:', getErrorMessage(error, 'Unknown error'))
      this.noteFailure()
    } finally {
      this.isChecking = false
    }
  }

  /** Tests the network by an address that is not the backend's. Never throws. */
  async checkFallbackEndpoint(): Promise<void> {
    try {
      this.noteAnswer(await measureAnswer((init) => fetch(FALLBACK_URL, { ...init, mode: 'no-cors' })))
    } catch {
      this.setOffline()
    }
  }

  getQualityFromLatency(latencyMs: number): ConnectionQuality {
    if (latencyMs < LATENCY_THRESHOLDS_MS.excellent) return 'excellent'
    if (latencyMs < LATENCY_THRESHOLDS_MS.good) return 'good'
    return latencyMs < LATENCY_THRESHOLDS_MS.fair ? 'fair' : 'poor'
  }

  updateStatus(status: ConnectivityStatus): void {
    const previous = this.status
    this.status = status
    if (previous.isOnline !== status.isOnline) {
      logger.info(`Connectivity changed: ${status.isOnline ? 'ONLINE' : 'OFFLINE'}`)
    } else if (previous.quality !== status.quality) {
      logger.debug(`Connection quality: ${status.quality}`)
    }
    for (const listener of this.subscribers) notify(listener, this.getStatus())
  }

  destroy(): void {
    this.stop()
    this.browserListeners.abort()
    this.subscribers.clear()
  }

  private noteAnswer(latencyMs: number): void {
    if (this.status.consecutiveFailures > 0) allowSessionRenewal()
    const quality = this.getQualityFromLatency(latencyMs)
    this.updateStatus({ isOnline: true, quality, latencyMs, lastCheck: Date.now(), consecutiveFailures: 0 })
  }

  /** One lost probe is common on the road; only a row of them means that the backend is out of reach. */
  private noteFailure(): void {
    const consecutiveFailures = this.status.consecutiveFailures + 1
    if (consecutiveFailures >= CONNECTIVITY_FAILURE_LIMIT) this.setOffline()
    else this.updateStatus({ ...this.status, quality: 'poor', lastCheck: Date.now(), consecutiveFailures })
  }

  private setOffline(): void {
    const consecutiveFailures = this.status.consecutiveFailures + 1
    this.updateStatus({
      isOnline: false,
      quality: 'offline',
      latencyMs: null,
      lastCheck: Date.now(),
      consecutiveFailures,
    })
  }

  private noteOnline(): void {
    logger.info('Browser reports online')
    void this.checkConnectivity()
  }

  private noteOffline(): void {
    logger.info('Browser reports offline')
    this.setOffline()
  }

  private noteVisibility(): void {
    if (document.visibilityState === 'visible') void this.checkConnectivity()
  }
}

export const connectivityService = new ConnectivityService()

function readBrowserStatus(): ConnectivityStatus {
  const isOnline = navigator.onLine
  const quality = isOnline ? 'good' : 'offline'
  return { isOnline, quality, latencyMs: null, lastCheck: Date.now(), consecutiveFailures: 0 }
}

/** How long the answer took in ms; fails when there is none in time. */
async function measureAnswer(send: (init: RequestInit) => Promise<Response>): Promise<number> {
  const timeout = new AbortController()
  const timer = setTimeout(() => timeout.abort(), CONNECTIVITY_TIMEOUT_MS)
  const startedAt = performance.now()
  try {
    await send({ method: 'HEAD', cache: 'no-store', signal: timeout.signal })
    return Math.round(performance.now() - startedAt)
  } finally {
    clearTimeout(timer)
  }
}

function isAbort(error: unknown): boolean {
  return error instanceof Error && error.name === 'AbortError'
}

function notify(listener: StatusListener, status: ConnectivityStatus): void {
  try {
    listener(status)
  } catch (error) {
    logger.error('Subscriber callback error:', error)
  }
}
