import type { ScheduleColumns } from '../types/scheduledReport'

/** One that has only another client since is no longer among the chosen ones. */
export function hasOnlyDeletedSites({
  site_ids,
  left_sites,
}: Pick<ScheduleColumns, 'site_ids' | 'left_sites'>): boolean {
  const isDeleted = (siteId: string) => left_sites.some(({ site_id }) => site_id === siteId)
  return !!site_ids?.length && site_ids.every(isDeleted)
}
