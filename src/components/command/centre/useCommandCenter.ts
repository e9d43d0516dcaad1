import { useEffect, useRef, useState } from 'react'
import { createLogger } from '../../../config/logger'
import { ofAgency, useLiveList } from '../../../controllers/useLiveList'
import { useLoad } from '../../../controllers/useLoad'
import { useData } from '../../../providers/DataProvider'
import { countActiveGuards } from '../../../services/activeGuardService'
import { isBackendConfigured } from '../../../services/backendClient'
import { ShiftEventType } from '../../../types/shift'
import type { ListedSite } from '../../../types/site'
import { isSameJson } from '../../../utils/pickChanges'
import { type CommandCenterSnapshot, EMPTY_SNAPSHOT, readSnapshot, saveSnapshot } from './commandCenterSnapshot'
import { followActivity, type LiveRow } from './liveActivity'
import { readCommandCenter } from './readCommandCenter'

const logger = createLogger('CommandCenterView')

/** Officers begin and end their shifts together. */
const GUARD_COUNT_DELAY_MS = 2000
const SHIFT_EDGES: (string | undefined)[] = [ShiftEventType.SHIFT_START, ShiftEventType.SHIFT_END]

/** Keeps the state of the agency: read as a whole from time to time, and completed by what happens in between. */
export function useCommandCenter(organizationId: string | undefined, sites: ListedSite[]) {
  const { users } = useData()
  const [restored] = useState(() => readSnapshot(organizationId))
  const shownFeed = useRef(restored?.activityFeed ?? [])
  const figures = useLoad(async () => {
    if (!isBackendConfigured()) return { ...EMPTY_SNAPSHOT, timestamp: Date.now() }
    if (organizationId) return keepFeed(await readCommandCenter(organizationId), shownFeed.current)
    logger.warn('fetchData skipped: organizationId not yet available')
    return null
  }, [organizationId])
  const { error: failure, reload, updateData } = figures
  // What was shown stays after a failed refresh, and tells its age.
  const snapshot = figures.data ?? restored

  useEffect(() => {
    if (!snapshot) return
    shownFeed.current = snapshot.activityFeed
    saveSnapshot(snapshot)
  }, [snapshot])

  const [isAutoRefreshOn, setIsAutoRefreshOn] = useState(true)
  const guardCountTimer = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(guardCountTimer.current), [])
  async function recountGuards(id: string) {
    guardCountTimer.current = undefined
    const activeGuardsCount = await countActiveGuards(id).catch(() => null)
    if (activeGuardsCount !== null) updateData((shown) => shown && { ...shown, activeGuardsCount })
  }

  const live = useLiveList<LiveRow>(
    ofAgency(organizationId, 'command_center_activity', ['log_entries', 'shift_events']),
    {
      list: figures,
      reload: () => isAutoRefreshOn && reload(),
      receive(changes) {
        // After a failed refresh, one more event makes the other figures no younger.
        const age = failure ? {} : { timestamp: Date.now() }
        updateData((shown) => {
          const followed =
            shown && changes.reduce((known, change) => followActivity(known, change, { users, sites }), shown)
          return followed === shown ? shown : followed && { ...followed, ...age }
        })
        const isEdge = changes.some(
          (change) => change.eventType === 'INSERT' && SHIFT_EDGES.includes(change.new.event_type),
        )
        if (isEdge && organizationId)
          guardCountTimer.current ??= setTimeout(() => void recountGuards(organizationId), GUARD_COUNT_DELAY_MS)
      },
    },
  )

  return {
    snapshot,
    failure: failure ?? null,
    isRefreshing: figures.status === 'loading' || figures.isReloading,
    isLive: live.status !== 'error',
    isPageVisible: live.isPageVisible,
    isAutoRefreshOn,
    toggleAutoRefresh() {
      setIsAutoRefreshOn(!isAutoRefreshOn)
      if (!isAutoRefreshOn) void reload()
    },
    intervalMs: live.refreshMs,
    refresh: () => void reload(),
  }
}

/** Events that stayed the same stay the same objects: a refresh draws the new ones alone. */
function keepFeed(figures: CommandCenterSnapshot, shown: CommandCenterSnapshot['activityFeed']): CommandCenterSnapshot {
  const known = new Map(shown.map((item) => [item.id, item]))
  const activityFeed = figures.activityFeed.map((item) => {
    const before = known.get(item.id)
    return before && isSameJson(before, item) ? before : item
  })
  if (activityFeed.length > 0 || shown.length === 0) return { ...figures, activityFeed }
  // Two days without a single event are less likely than an answer that lacks them.
  logger.warn('Preserving previous activity feed after empty refresh result')
  return { ...figures, activityFeed: shown }
}
