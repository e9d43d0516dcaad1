import { useCallback, useEffect, useEffectEvent, useRef, useState } from 'react'
import { MINUTE_MS } from '../../../config/constants'
import { createLogger } from '../../../config/logger'
import { usePageVisibility } from '../../../controllers/usePageVisibility'
import { useData } from '../../../providers/DataProvider'
import { fetchActiveGuards, invalidateActiveGuardsCache } from '../../../services/activeGuardService'
import { watchTable } from '../../../services/backend/tableChanges'
import { isBackendConfigured } from '../../../services/backendClient'
import { type ActivityItem, ActivityType } from '../../../types/activity'
import type { Site } from '../../../types/site'
import {
  addLiveItem,
  type CommandCenterSnapshot,
  EMPTY_SNAPSHOT,
  readSnapshot,
  saveSnapshot,
} from './commandCenterSnapshot'
import { type LiveRow, toLiveItem } from './liveActivity'
import { readCommandCenter } from './readCommandCenter'

const logger = createLogger('CommandCenterView')

const REFRESH_INTERVAL_MS = 5 * MINUTE_MS
/** While nothing tells of changes. */
const POLL_INTERVAL_MS = MINUTE_MS
/** Officers begin and end their shifts together. */
const GUARD_COUNT_DELAY_MS = 2000

/** Keeps the state of the agency: read as a whole from time to time, and completed by what happens in between. */
export function useCommandCenter(organizationId: string | undefined, sites: Site[]) {
  const { users } = useData()
  const isPageVisible = usePageVisibility()
  const [snapshot, setSnapshot] = useState(() =>
    isBackendConfigured() ? readSnapshot(organizationId) : { ...EMPTY_SNAPSHOT, timestamp: Date.now() },
  )
  /** Of the last refresh. What is shown stays, and shows its age. */
  const [failure, setFailure] = useState<unknown>(null)
  const [isRefreshing, setIsRefreshing] = useState(false)
  const [isAutoRefreshOn, setIsAutoRefreshOn] = useState(true)
  const [isLive, setIsLive] = useState(true)
  const running = useRef<{ arrived: ActivityItem[]; isWantedAgain: boolean } | null>(null)
  const hasFailed = failure !== null

  useEffect(() => {
    if (snapshot) saveSnapshot(snapshot)
  }, [snapshot])

  const refresh = useCallback(async () => {
    if (!isBackendConfigured()) return
    if (running.current) {
      running.current.isWantedAgain = true
      return
    }
    if (!organizationId) {
      logger.warn('fetchData skipped: organizationId not yet available')
      return
    }
    const run = { arrived: [] as ActivityItem[], isWantedAgain: false }
    running.current = run
    setIsRefreshing(true)
    let hasFailedNow = false
    try {
      const figures = await readCommandCenter(organizationId)
      setSnapshot((shown) => run.arrived.reduce(addLiveItem, keepFeed(figures, shown)))
      setFailure(null)
    } catch (error) {
      logger.error('Error fetching command center data:', error)
      setFailure(error)
      hasFailedNow = true
    }
    running.current = null
    setIsRefreshing(false)
    // The failed one may have been sent before the line came back.
    if (hasFailedNow && run.isWantedAgain) void refresh()
  }, [organizationId])

  const isPaused = !isAutoRefreshOn || !isPageVisible
  const intervalMs = isLive && !hasFailed ? REFRESH_INTERVAL_MS : POLL_INTERVAL_MS
  // biome-ignore lint/correctness/useExhaustiveDependencies: also when the line breaks: the figures are new, or tell their age.
  useEffect(() => {
    if (!isPaused) void refresh()
  }, [isPaused, isLive, refresh])
  useEffect(() => {
    if (isPaused) return
    const timer = setInterval(() => void refresh(), intervalMs)
    return () => clearInterval(timer)
  }, [isPaused, intervalMs, refresh])

  const receive = useEffectEvent((table: string, row: LiveRow): ActivityItem => {
    const item = toLiveItem(table, row, { users, sites })
    running.current?.arrived.push(item)
    // After a failed refresh, one more event makes the other figures no younger.
    const isFresh = !hasFailed
    setSnapshot((shown) => shown && addLiveItem(isFresh ? { ...shown, timestamp: Date.now() } : shown, item))
    return item
  })
  const catchUp = useEffectEvent(() => {
    if (!isPaused) void refresh()
  })
  useEffect(() => {
    if (!organizationId || !isBackendConfigured()) return
    let guardCountTimer: ReturnType<typeof setTimeout> | undefined

    const recountGuards = async () => {
      invalidateActiveGuardsCache(organizationId)
      const guards = await fetchActiveGuards(organizationId).catch(() => null)
      if (guards) setSnapshot((shown) => shown && { ...shown, activeGuardsCount: guards.length })
    }
    const stopWatching = watchTable<LiveRow>({
      channelName: 'command_center_activity',
      table: ['log_entries', 'shift_events'],
      event: 'INSERT',
      filter: `organization_id=eq.${organizationId}`,
      onChange(change) {
        if (!change) return catchUp()
        const { type } = receive(change.table, change.new as LiveRow)
        const isOnOrOff = type === ActivityType.SHIFT_START || type === ActivityType.SHIFT_END
        if (change.table !== 'shift_events' || !isOnOrOff) return
        clearTimeout(guardCountTimer)
        guardCountTimer = setTimeout(() => void recountGuards(), GUARD_COUNT_DELAY_MS)
      },
      onStatus: (status) => setIsLive(status === 'SUBSCRIBED'),
    })
    return () => {
      clearTimeout(guardCountTimer)
      stopWatching()
    }
  }, [organizationId])

  return {
    snapshot,
    failure,
    isRefreshing,
    isLive,
    isPageVisible,
    isAutoRefreshOn,
    toggleAutoRefresh: () => setIsAutoRefreshOn((isOn) => !isOn),
    intervalMs,
    refresh: () => void refresh(),
  }
}

/** Two days without a single event are less likely than an answer that lacks them. */
function keepFeed(figures: CommandCenterSnapshot, shown: CommandCenterSnapshot | null): CommandCenterSnapshot {
  if (figures.activityFeed.length > 0 || !shown?.activityFeed.length) return figures
  logger.warn('Preserving previous activity feed after empty refresh result')
  return { ...figures, activityFeed: shown.activityFeed }
}
