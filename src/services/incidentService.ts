import { fetchTodayIncidentCount } from './logStatisticsService'

/** How many incidents officers reported in the last 24 hours. */
export function fetchIncidentBadgeCount(organizationId: string): Promise<number> {
  return fetchTodayIncidentCount(organizationId)
}
