import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { createLogger } from '../config/logger'
import { useAuth } from '../providers/AuthProvider'
import { guardPresenceService } from '../services/guardPresenceService'
import type { GuardStatus } from '../types/guard'
import type { GuardLocationUpdate, GuardPresence, PresenceLocation } from '../types/presence'
import { readTime } from '../utils/clock'
import { useStableCallback } from './useStableCallback'

const logger = createLogger('useGuardPresence')

interface GuardPresenceOptions {
  /** Publishes this device as soon as there is a connection. */
  autoTrack?: boolean
  onGuardsChange?: (guards: GuardPresence[]) => void
  onLocationUpdate?: (update: GuardLocationUpdate) => void
}

interface TrackingStart {
  status?: GuardStatus
  siteId?: string
  siteName?: string
  batteryLevel?: number | null
  location?: PresenceLocation
}

/** Who of the signed-in person's organisation is online. One screen at a time: leaving it ends the connection. */
export function useGuardPresence({ autoTrack = false, ...options }: GuardPresenceOptions = {}) {
  const { currentUser, dbConnected } = useAuth()
  const userId = currentUser?.id
  const organizationId = currentUser?.organizationId
  const [onlineGuards, setOnlineGuards] = useState<GuardPresence[]>([])
  const [isConnected, setIsConnected] = useState(false)
  const [error, setError] = useState<Error | null>(null)
  const isTracking = useRef(false)
  const tellGuards = useEffectEvent((guards: GuardPresence[]) => options.onGuardsChange?.(guards))
  const tellLocation = useEffectEvent((update: GuardLocationUpdate) => options.onLocationUpdate?.(update))

  useEffect(() => {
    if (!dbConnected || !userId) return
    if (!organizationId) {
      logger.warn('User has no organization_id')
      return
    }
    guardPresenceService.initialize(organizationId).catch((failure) => {
      logger.error('Failed to initialize:', failure)
      setError(failure instanceof Error ? failure : new Error('Failed to initialize realtime'))
    })
    // Whatever becomes of the first try: the service goes on trying by itself.
    guardPresenceService.onConnectionChange((status) => {
      if (status !== 'connected') return
      setIsConnected(true)
      setError(null)
    })
    guardPresenceService.onPresenceChange((guards) => {
      setOnlineGuards(guards)
      tellGuards(guards)
    })
    guardPresenceService.onLocationUpdate((update) => {
      setOnlineGuards((guards) => guards.map((guard) => (guard.userId === update.userId ? move(guard, update) : guard)))
      tellLocation(update)
    })
    return () => {
      void guardPresenceService.disconnect()
      isTracking.current = false
      setIsConnected(false)
      setOnlineGuards([])
    }
  }, [userId, organizationId, dbConnected])

  const startTracking = useStableCallback(async ({ location, ...start }: TrackingStart = {}) => {
    if (!currentUser || !isConnected || isTracking.current) return
    isTracking.current = true
    const now = readTime()
    await guardPresenceService.trackPresence({
      status: 'ON_PATROL',
      batteryLevel: null,
      ...start,
      id: crypto.randomUUID(),
      userId: currentUser.id,
      name: currentUser.name,
      lastLocation: location,
      onlineAt: now,
      lastSeenAt: now,
    })
  })

  useEffect(() => {
    if (autoTrack && isConnected && userId) void startTracking()
  }, [autoTrack, isConnected, userId, startTracking])

  return {
    onlineGuards,
    isConnected,
    error,
    startTracking,
    async stopTracking() {
      if (!isTracking.current) return
      await guardPresenceService.untrackPresence()
      isTracking.current = false
    },
    async updatePresence(changes: Partial<GuardPresence>) {
      if (isTracking.current) await guardPresenceService.updatePresence(changes)
    },
    broadcastLocation({ lat, lng, timestamp, accuracy }: PresenceLocation, batteryLevel?: number | null) {
      if (!userId || !isConnected) return
      guardPresenceService.broadcastLocation({ userId, lat, lng, timestamp, accuracy, batteryLevel })
    },
  }
}

function move(guard: GuardPresence, update: GuardLocationUpdate): GuardPresence {
  const { lat, lng, timestamp, accuracy, batteryLevel = guard.batteryLevel } = update
  return { ...guard, lastLocation: { lat, lng, timestamp, accuracy }, batteryLevel, lastSeenAt: readTime() }
}
