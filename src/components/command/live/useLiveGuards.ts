import { useCallback, useEffect, useRef, useState } from 'react'
import { MINUTE_MS } from '../../../config/constants'
import { createLogger } from '../../../config/logger'
import { usePageVisibility } from '../../../controllers/usePageVisibility'
import {
  fetchActiveGuards,
  type GuardStatusRow,
  invalidateActiveGuardsCache,
  readLiveStatus,
} from '../../../services/activeGuardService'
import { watchTable } from '../../../services/backend/tableChanges'
import { ACTIVE_STATUSES } from '../../../services/guardService'
import type { ActiveGuard } from '../../../types/guard'
import { NetworkError } from '../../../utils/errors'

const logger = createLogger('SimpleLiveOps')

export const LIVE_OPS_POLL_MS = 5 * MINUTE_MS
export const LIVE_OPS_FALLBACK_POLL_MS = MINUTE_MS
const FLUSH_MS = 500
const CONNECTING_MS = 10_000

type LiveChanges = ReturnType<typeof readLiveStatus>

/** The officers on duty: read as a whole from time to time, and changed row by row in between. */
export function useLiveGuards(organizationId: string | undefined) {
  const isPageVisible = usePageVisibility()
  const [guards, setGuards] = useState(new Map<string, ActiveGuard>())
  const [isLoading, setIsLoading] = useState(true)
  const [lastUpdated, setLastUpdated] = useState<number | null>(null)
  const [loadError, setLoadError] = useState<string | null>(null)
  const [realtimeStatus, setRealtimeStatus] = useState<'connecting' | 'connected' | 'error'>('connecting')
  const known = useRef(guards)
  useEffect(() => {
    known.current = guards
  }, [guards])

  const touch = useCallback(() => setLastUpdated(Date.now()), [])
  const reload = useCallback(async () => {
    if (!organizationId) return setIsLoading(false)
    try {
      // The client would try for a while.
      if (!navigator.onLine) throw new NetworkError()
      // The cache would first give out what it has, and call it fresh.
      invalidateActiveGuardsCache(organizationId)
      const onDuty = await fetchActiveGuards(organizationId)
      setGuards(new Map(onDuty.map((guard) => [guard.id, guard])))
      setLoadError(null)
      touch()
    } catch (error) {
      logger.error('Failed to fetch guards:', error)
      setLoadError('Failed to load guard data')
    } finally {
      setIsLoading(false)
    }
  }, [organizationId, touch])

  const remove = useCallback((id: string) => {
    setGuards((shown) => new Map([...shown].filter(([guardId]) => guardId !== id)))
  }, [])

  useEffect(() => {
    void reload()
  }, [reload])

  const pollMs = realtimeStatus === 'connected' ? LIVE_OPS_POLL_MS : LIVE_OPS_FALLBACK_POLL_MS
  useEffect(() => {
    if (!isPageVisible) return
    const timer = setInterval(() => void reload(), pollMs)
    return () => clearInterval(timer)
  }, [isPageVisible, pollMs, reload])

  useEffect(() => {
    if (!organizationId) return
    const pending = new Map<string, LiveChanges>()
    let flushTimer: ReturnType<typeof setTimeout> | undefined

    /** A thousand phones send their positions one by one: the screen changes twice a second at most. */
    function flush() {
      flushTimer = undefined
      const changes = new Map(pending)
      pending.clear()
      // Whoever has just come on duty has a name and a picture that the row does not tell.
      if ([...changes.keys()].some((id) => !known.current.has(id))) void reload()
      setGuards((shown) => new Map([...shown].map(([id, guard]) => [id, { ...guard, ...changes.get(id) }] as const)))
    }

    setRealtimeStatus('connecting')
    const connectingTimer = setTimeout(
      () => setRealtimeStatus((status) => (status === 'connecting' ? 'error' : status)),
      CONNECTING_MS,
    )
    const stopWatching = watchTable<GuardStatusRow & Record<string, unknown>>({
      channelName: 'live_ops_guards',
      table: 'guards',
      filter: `organization_id=eq.${organizationId}`,
      onChange(change) {
        touch()
        if (!change) return void reload()
        if (change.eventType === 'DELETE') {
          if (change.old.user_id) remove(change.old.user_id)
          return
        }
        const row = change.new
        if (!row.user_id) return
        if (!ACTIVE_STATUSES.some((status) => status === row.status)) {
          pending.delete(row.user_id)
          return remove(row.user_id)
        }
        pending.set(row.user_id, readLiveStatus(row))
        flushTimer ??= setTimeout(flush, FLUSH_MS)
      },
      onStatus(status) {
        if (status === 'SUBSCRIBED') {
          setRealtimeStatus('connected')
        } else if (status === 'CHANNEL_ERROR' || status === 'TIMED_OUT') {
          logger.error('Real-time subscription failed:', status)
          setRealtimeStatus('error')
          void reload()
        }
      },
    })
    return () => {
      clearTimeout(connectingTimer)
      clearTimeout(flushTimer)
      stopWatching()
    }
  }, [organizationId, reload, remove, touch])

  return {
    guards: [...guards.values()],
    isLoading,
    lastUpdated,
    loadError,
    realtimeStatus,
    isPageVisible,
    pollMs,
    touch,
    reload,
    remove,
  }
}
