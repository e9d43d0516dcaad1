/*
 * Keeps two Supabase Realtime channels per organisation, one for presence and one for position
 * broadcasts, and passes what arrives to registered callbacks. After initialize has opened both,
 * trackPresence must announce this device, since every opening starts without a presence;
 * positions then go out through broadcastLocation, which also refreshes the presence. A failing
 * channel leads through scheduleReconnect back to initialize, with growing delays and a limit on
 * attempts. Callbacks outlive such a reconnect, but not disconnect or a change of organisation.
 */
import type { RealtimeChannel, RealtimeClient } from '@supabase/realtime-js'
import { createLogger } from '../config/logger'
import type { GuardLocationUpdate, GuardPresence, PresenceConnectionStatus } from '../types/presence'
import { readTime } from '../utils/clock'
import { calculateDistance } from '../utils/distance'
import { liveClient } from './backend/liveClient'

const logger = createLogger('Realtime')

export const PRESENCE_CONFIG = {
  LOCATION_DEBOUNCE_MS: 5000,
  LOCATION_MIN_DISTANCE_M: 10,
  PRESENCE_HEARTBEAT_MS: 30_000,
  MAX_RECONNECT_BACKOFF_MS: 30_000,
  CIRCUIT_BREAKER_THRESHOLD: 10,
  MAX_CALLBACKS: 50,
  GUARDS_CHANNEL: 'guards:presence',
  GUARD_LOCATIONS_CHANNEL: 'guard_locations',
} as const

/** All devices publish under one key. */
const PRESENCE_KEY = 'guards'
/** Spreads the first beats of devices that started together. */
const MAX_HEARTBEAT_DELAY_MS = 5000

type Callback<Value> = (value: Value) => void
type Timer = ReturnType<typeof setTimeout>

/** Follows which devices of an organisation are online and where they are, and publishes this one. */
export class GuardPresenceService {
  private presenceChannel: RealtimeChannel | null = null
  private locationChannel: RealtimeChannel | null = null
  private readonly presenceCallbacks = new Set<Callback<GuardPresence[]>>()
  private readonly locationCallbacks = new Set<Callback<GuardLocationUpdate>>()
  private readonly connectionCallbacks = new Set<Callback<PresenceConnectionStatus>>()
  private currentPresence: GuardPresence | null = null
  private lastLocationUpdate: GuardLocationUpdate | null = null
  private locationDebounceTimer?: Timer
  private presenceHeartbeatTimer?: Timer
  private presenceJitterTimer?: Timer
  private reconnectTimer?: Timer
  private reconnectAttempts = 0
  private circuitBreakerOpen = false
  private isInitialized = false
  private currentOrganizationId: string | null = null
  /**
   * Null means that the list must be read from the channel again; presence events and teardown
   * reset it.
   */
  private cachedOnlineGuards: GuardPresence[] | null = null
  private connectionStatus: PresenceConnectionStatus = 'disconnected'
  /** The client hands out the old channel of a name for as long as it is being closed. */
  private closing: Promise<unknown> = Promise.resolve()
  /**
   * Number of the latest initialize or disconnect. A start that finds a higher number after
   * waiting is outdated and opens nothing.
   */
  private newestStart = 0

  /**
   * A failure sets the status to error, schedules a retry and is still thrown, so callers must
   * handle the rejection too.
   */
  async initialize(organizationId: string): Promise<void> {
    const client = liveClient
    if (!client) return
    this.cancelReconnect()
    if (this.isInitialized && this.currentOrganizationId === organizationId) {
      logger.debug('Already initialized for organization:', organizationId)
      return
    }
    if (this.isInitialized) {
      logger.info('Switching organization from', this.currentOrganizationId, 'to', organizationId)
      // Not awaited: all up to its only await runs at once, so the fields are reset here, and
      // teardownChannels below waits for the same closing. It must come before the number is
      // taken, because disconnect raises newestStart too.
      void this.disconnect()
    }
    const start = ++this.newestStart
    this.changeStatus('connecting')
    try {
      // The old channels must be gone before new ones of the same name are requested, and private
      // channels are joined with the token that setAuth supplies.
      await Promise.all([this.teardownChannels(), client.setAuth()])
      // Somebody has left or started anew while the old channels were being closed.
      if (start !== this.newestStart) return
      this.openChannels(client, organizationId)
      this.isInitialized = true
      this.currentOrganizationId = organizationId
      logger.info('Service initialized for organization:', organizationId)
    } catch (error) {
      logger.error('Failed to initialize:', error)
      this.changeStatus('error')
      this.scheduleReconnect(organizationId)
      throw error
    }
  }

  private openChannels(client: RealtimeClient, organizationId: string): void {
    // Private: the backend lets only people of the organisation in.
    const presence = client.channel(`${PRESENCE_CONFIG.GUARDS_CHANNEL}:${organizationId}`, {
      config: { private: true, presence: { key: PRESENCE_KEY } },
    })
    const location = client.channel(`${PRESENCE_CONFIG.GUARD_LOCATIONS_CHANNEL}:${organizationId}`, {
      config: { private: true },
    })
    // Set before subscribing, because the status handlers compare their own channel with these
    // fields to ignore an old one.
    this.presenceChannel = presence
    this.locationChannel = location

    presence
      .on('presence', { event: 'sync' }, () => this.handlePresenceSync())
      .on('presence', { event: 'join' }, () => this.handlePresenceSync())
      .on('presence', { event: 'leave' }, () => this.handlePresenceSync())
      .subscribe((status) => {
        // A channel that is being closed reports that too.
        if (presence !== this.presenceChannel) return
        logger.debug('Presence channel status:', status)
        if (status === 'SUBSCRIBED') {
          this.reconnectAttempts = 0
          this.circuitBreakerOpen = false
          this.changeStatus('connected')
          return
        }
        this.changeStatus(status === 'CLOSED' ? 'disconnected' : 'error')
        this.scheduleReconnect(organizationId)
      })
    // The connection status follows the presence channel alone; trouble here only schedules a
    // reconnect, which reopens both channels.
    location
      .on('broadcast', { event: 'location' }, ({ payload }) => this.handleLocationBroadcast(payload))
      .subscribe((status) => {
        if (location !== this.locationChannel || status === 'SUBSCRIBED') return
        logger.warn('Location channel unavailable:', status)
        this.scheduleReconnect(organizationId)
      })
  }

  /**
   * Plans at most one attempt at a time, so two channels failing together count once. The delay
   * doubles, with up to a second of random extra: the first lies between 1 and 2 seconds, the
   * fourth between 8 and 9, and from the sixth on, 32 seconds or more is capped to 30. After ten
   * attempts without a subscription the next call opens the breaker instead.
   */
  scheduleReconnect(organizationId: string): void {
    if (this.reconnectTimer) return
    if (this.circuitBreakerOpen) {
      logger.warn('Circuit breaker is open — reconnection suppressed. Call initialize() manually to retry.')
      return
    }
    const { CIRCUIT_BREAKER_THRESHOLD, MAX_RECONNECT_BACKOFF_MS } = PRESENCE_CONFIG
    if (this.reconnectAttempts >= CIRCUIT_BREAKER_THRESHOLD) {
      logger.warn(
        `Circuit breaker tripped after ${this.reconnectAttempts} consecutive failures. Stopping automatic reconnection to avoid thundering herd. Manual reconnection required.`,
      )
      this.circuitBreakerOpen = true
      this.changeStatus('error')
      return
    }
    const delay = Math.min(2 ** this.reconnectAttempts * 1000 + Math.random() * 1000, MAX_RECONNECT_BACKOFF_MS)
    this.reconnectAttempts++
    logger.info(
      `Scheduling reconnect attempt ${this.reconnectAttempts}/${CIRCUIT_BREAKER_THRESHOLD} in ${Math.round(delay)}ms`,
    )
    this.reconnectTimer = setTimeout(() => {
      // Without this reset initialize would return early for the same organisation. Calling
      // disconnect instead would drop the callbacks.
      this.isInitialized = false
      this.currentOrganizationId = null
      // A failure has scheduled the next attempt already.
      this.initialize(organizationId).catch((error) => logger.error('Reconnect attempt failed:', error))
    }, delay)
  }

  private cancelReconnect(): void {
    clearTimeout(this.reconnectTimer)
    this.reconnectTimer = undefined
  }

  getConnectionStatus(): PresenceConnectionStatus {
    return this.connectionStatus
  }

  private changeStatus(status: PresenceConnectionStatus): void {
    this.connectionStatus = status
    notify(this.connectionCallbacks, status, 'Connection')
  }

  /** Also tells the present status at once. These three return what unregisters the callback. */
  onConnectionChange(callback: Callback<PresenceConnectionStatus>): () => void {
    const unregister = register(this.connectionCallbacks, callback, 'Connection')
    callback(this.connectionStatus)
    return unregister
  }

  onPresenceChange(callback: Callback<GuardPresence[]>): () => void {
    return register(this.presenceCallbacks, callback, 'Presence')
  }

  onLocationUpdate(callback: Callback<GuardLocationUpdate>): () => void {
    return register(this.locationCallbacks, callback, 'Location')
  }

  /**
   * Returns the same array until the next presence event, so callers should not change it.
   * presenceState gives a list of entries for each key, and flat joins them; under the shared key
   * one list holds all devices.
   */
  getOnlineGuards(): GuardPresence[] {
    if (!this.presenceChannel) return []
    this.cachedOnlineGuards ??= Object.values(this.presenceChannel.presenceState<GuardPresence>()).flat()
    return this.cachedOnlineGuards
  }

  private handlePresenceSync(): void {
    this.cachedOnlineGuards = null
    notify(this.presenceCallbacks, this.getOnlineGuards(), 'Presence')
  }

  private handleLocationBroadcast(update: GuardLocationUpdate): void {
    notify(this.locationCallbacks, update, 'Location')
  }

  async trackPresence(presence: GuardPresence): Promise<void> {
    if (!this.presenceChannel) {
      logger.warn('Presence channel not initialized')
      return
    }
    const now = readTime()
    // Kept whole, since each track call publishes a complete state that later updates are merged
    // into. Times given by the caller are overwritten.
    this.currentPresence = { ...presence, onlineAt: now, lastSeenAt: now }
    try {
      await this.presenceChannel.track(this.currentPresence)
      this.startPresenceHeartbeat()
      logger.debug('Tracking presence for:', presence.userId)
    } catch (error) {
      logger.error('Failed to track presence:', error)
    }
  }

  /**
   * Merges the changes into the stored presence and publishes all of it; an empty object only
   * renews lastSeenAt, which is what the heartbeat sends. Does nothing before trackPresence, so a
   * position broadcast alone never announces a device.
   */
  async updatePresence(changes: Partial<GuardPresence>): Promise<void> {
    if (!this.presenceChannel || !this.currentPresence) return
    this.currentPresence = { ...this.currentPresence, ...changes, lastSeenAt: readTime() }
    try {
      await this.presenceChannel.track(this.currentPresence)
    } catch (error) {
      logger.error('Failed to update presence:', error)
    }
  }

  async untrackPresence(): Promise<void> {
    if (!this.presenceChannel) return
    try {
      await this.presenceChannel.untrack()
      this.currentPresence = null
      this.stopPresenceHeartbeat()
      logger.debug('Stopped tracking presence')
    } catch (error) {
      logger.error('Failed to untrack presence:', error)
    }
  }

  /**
   * The first beat comes after a random 0 to 5 seconds, then one every 30: with a wait of 2
   * seconds, at 2, 32 and 62. Stopping first keeps a repeated trackPresence from leaving two
   * intervals running.
   */
  private startPresenceHeartbeat(): void {
    this.stopPresenceHeartbeat()
    const beat = () => void this.updatePresence({})
    this.presenceJitterTimer = setTimeout(() => {
      beat()
      this.presenceHeartbeatTimer = setInterval(beat, PRESENCE_CONFIG.PRESENCE_HEARTBEAT_MS)
    }, Math.random() * MAX_HEARTBEAT_DELAY_MS)
  }

  private stopPresenceHeartbeat(): void {
    clearTimeout(this.presenceJitterTimer)
    clearInterval(this.presenceHeartbeatTimer)
  }

  /** Sends the position, or holds it back for a while when it hardly differs from the last one. */
  broadcastLocation(update: GuardLocationUpdate): void {
    if (!this.locationChannel) return
    clearTimeout(this.locationDebounceTimer)
    const send = () => this.sendLocationBroadcast(update)
    if (this.shouldDebounceLocation(update)) {
      this.locationDebounceTimer = setTimeout(send, PRESENCE_CONFIG.LOCATION_DEBOUNCE_MS)
    } else {
      send()
    }
  }

  /**
   * Holds back only what is both recent and near. Say the last was sent with time 0: 4 metres away
   * at 3 seconds waits, 25 metres away at 3 seconds goes at once. One at 6 seconds goes at once
   * too and cancels the waiting one, so steady reports cannot postpone sending for ever.
   */
  private shouldDebounceLocation(update: GuardLocationUpdate): boolean {
    const last = this.lastLocationUpdate
    return (
      last !== null &&
      update.timestamp - last.timestamp < PRESENCE_CONFIG.LOCATION_DEBOUNCE_MS &&
      calculateDistance(last.lat, last.lng, update.lat, update.lng) < PRESENCE_CONFIG.LOCATION_MIN_DISTANCE_M
    )
  }

  private sendLocationBroadcast(update: GuardLocationUpdate): void {
    // Checked again because the channel may have been closed while the timer ran.
    if (!this.locationChannel) return
    this.lastLocationUpdate = update
    void this.locationChannel.send({ type: 'broadcast', event: 'location', payload: update })
    const { lat, lng, timestamp, accuracy, batteryLevel } = update
    // A missing battery level is left out, because an explicit undefined would overwrite the one
    // known before.
    void this.updatePresence({
      lastLocation: { lat, lng, timestamp, accuracy },
      ...(batteryLevel !== undefined && { batteryLevel }),
    })
  }

  /** Leaving its channel withdraws this device's presence. */
  private teardownChannels(): Promise<unknown> {
    const channels = [this.presenceChannel, this.locationChannel].filter((channel) => channel !== null)
    // The fields are emptied before any closing begins, so that the status reports of these
    // channels are ignored and no reconnect follows.
    this.presenceChannel = null
    this.locationChannel = null
    this.currentPresence = null
    this.cachedOnlineGuards = null
    this.stopPresenceHeartbeat()
    const close = (channel: RealtimeChannel) =>
      liveClient?.removeChannel(channel).catch((error) => {
        logger.debug('Unsubscribe during teardown failed:', error)
      })
    // Chained to the earlier closing, so whoever awaits it waits for the channels of previous
    // teardowns as well. Failures are caught above, so they do not stop a new start.
    this.closing = Promise.all([this.closing, ...channels.map(close)])
    return this.closing
  }

  /** Closes everything and forgets all callbacks. */
  async disconnect(): Promise<void> {
    // Makes an initialize that is still waiting give up.
    this.newestStart++
    this.cancelReconnect()
    clearTimeout(this.locationDebounceTimer)
    for (const callbacks of [this.presenceCallbacks, this.locationCallbacks, this.connectionCallbacks])
      callbacks.clear()
    this.isInitialized = false
    this.currentOrganizationId = null
    this.reconnectAttempts = 0
    this.circuitBreakerOpen = false
    this.connectionStatus = 'disconnected'
    await this.teardownChannels()
    logger.info('Service disconnected')
  }
}

export const guardPresenceService = new GuardPresenceService()

/**
 * A Set keeps insertion order, so its first entry is the oldest: with 50 callbacks present, the
 * 51st pushes that one out. A function registered twice has one entry, which the first
 * unregistering removes.
 */
function register<Value>(callbacks: Set<Callback<Value>>, callback: Callback<Value>, kind: string): () => void {
  const { MAX_CALLBACKS } = PRESENCE_CONFIG
  const [oldest] = callbacks
  if (oldest && callbacks.size >= MAX_CALLBACKS) {
    logger.warn(
      `${kind} callback limit reached (${MAX_CALLBACKS}). Possible memory leak — components may not be cleaning up subscriptions. Oldest callback evicted.`,
    )
    callbacks.delete(oldest)
  }
  callbacks.add(callback)
  return () => void callbacks.delete(callback)
}

function notify<Value>(callbacks: Set<Callback<Value>>, value: Value, kind: string): void {
  for (const callback of callbacks) {
    // Each callback has its own try, so one that throws does not keep the news from the rest.
    try {
      callback(value)
    } catch (error) {
      logger.error(`${kind} callback error:`, error)
    }
  }
}
