import { useEffect, useState } from 'react'
import { MINUTE_MS } from '../../config/constants'
import { CACHE_KEYS, cacheService } from '../../services/cacheService'
import { fetchIncidentBadgeCount } from '../../services/incidentService'

/** How many incidents the last 24 hours brought. A count that fails leaves the last one standing. */
export function useIncidentBadge(organizationId: string | undefined): number {
  const [counted, setCounted] = useState<{ organizationId: string; count: number } | null>(null)

  useEffect(() => {
    if (!organizationId) return
    let isGone = false
    const refresh = () =>
      fetchIncidentBadgeCount(organizationId).then(
        (count) => !isGone && setCounted({ organizationId, count }),
        () => {},
      )
    void refresh()
    const timer = setInterval(() => {
      // The cache would first give out the count of a minute ago.
      cacheService.invalidate(CACHE_KEYS.incidentCount(organizationId))
      void refresh()
    }, MINUTE_MS)
    return () => {
      isGone = true
      clearInterval(timer)
    }
  }, [organizationId])

  return counted?.organizationId === organizationId ? (counted?.count ?? 0) : 0
}
