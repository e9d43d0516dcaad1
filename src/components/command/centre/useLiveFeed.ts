import { useEffect, useEffectEvent, useState } from 'react'
import { useLoad } from '../../../controllers/useLoad'
import { fetchActivityFeed } from '../../../services/activityFeedService'
import type { ActivityItem, ActivityType } from '../../../types/activity'
import { keepOnePerAction } from '../../../utils/activityFeed'

export type ActivityFilter = 'ALL' | ActivityType

const KIND_LIMIT = 50

interface CommandCenter {
  snapshot: { activityFeed: ActivityItem[] } | null
  isRefreshing: boolean
}

/** The newest events, of all kinds or of one. Those of a rare kind are asked for: many scans may have followed. */
export function useLiveFeed(organizationId: string | undefined, { snapshot, isRefreshing }: CommandCenter) {
  const [filter, setFilter] = useState<ActivityFilter>('ALL')
  const kind = useLoad(
    async () =>
      filter === 'ALL' || !organizationId
        ? []
        : fetchActivityFeed(organizationId, { types: [filter], limit: KIND_LIMIT }),
    [organizationId, filter],
  )
  // What was not heard live comes with the next refresh, of this kind too.
  const refreshKind = useEffectEvent(() => filter !== 'ALL' && void kind.reload())
  useEffect(() => {
    if (!isRefreshing) refreshKind()
  }, [isRefreshing])

  const newest = snapshot?.activityFeed ?? []
  return { filter, setFilter, kind, items: filter === 'ALL' ? newest : mergeKind(filter, newest, kind.data ?? []) }
}

function mergeKind(filter: ActivityType, newest: ActivityItem[], ofKind: ActivityItem[]): ActivityItem[] {
  const known = new Set(newest.map(({ id }) => id))
  return keepOnePerAction([...newest, ...ofKind.filter(({ id }) => !known.has(id))])
    .filter(({ type }) => type === filter)
    .sort((one, other) => other.timestamp - one.timestamp)
}
