import { DAY_MS } from '../../../../src/config/constants.ts'
import type { ScheduleColumns } from '../../../../src/types/scheduledReport.ts'
import type { ClientOfSite } from '../../../../src/utils/clientOfSite.ts'
import type { Told } from './period.ts'

/** Hours that have waited longer for a payroll were paid without one, and of a site that was away for longer nobody waits. */
export const MAX_MISSED_MS = 62 * DAY_MS

/** Its place in `told_sites`. */
export const ALL_SITES = ''

export interface ScheduleRow extends ScheduleColumns {
  last_of: string | null
  former_client: (ClientOfSite & { is_deleted: boolean }) | null
  told_day: string | null
  told_since: string | null
  told_at: string | null
  told_sites: Record<string, ToldSince>
  /** What was told before the last mail by the timer. */
  told_before: Pick<ScheduleRow, 'told_day' | 'told_at' | 'told_sites'> | null
  /** Of a payroll on request, when the last regular one went out. That one's corrections are to come in the next. */
  paid_at?: string | null
  created_at: string
}

/** What mails have told, and the first day of which they told anything. */
interface ToldSince extends Told {
  since: string
}

/** What the mails before this one have told of the site; null where it has joined since. */
export function findToldSite({ told_sites }: ScheduleRow, siteId: string, told: Told): ToldSince | null {
  const isRecent = ({ at }: Told) => Date.parse(told.at) - Date.parse(at) < MAX_MISSED_MS
  // The report may have had all sites in between.
  const stops = [told_sites[siteId], told_sites[ALL_SITES]].flatMap((stop) => (stop && isRecent(stop) ? stop : []))
  const [last] = stops.toSorted((one, other) => Date.parse(other.at) - Date.parse(one.at))
  const [since = ''] = stops.map((stop) => stop.since).sort()
  return last ? { ...last, since } : null
}

export function findLeftSite({ left_sites }: ScheduleRow, siteId: string | null) {
  return left_sites.find((left) => left.site_id === siteId)
}

// Both are asked of each row, because a long list of ids makes an address that gateways refuse.
export function isWantedOfficer({ guard_ids }: ScheduleRow, officerId: string): boolean {
  return !guard_ids?.length || guard_ids.includes(officerId)
}

export function isWantedSite(schedule: ScheduleRow, siteId: string | null): boolean {
  const { site_ids } = schedule
  return site_ids?.length ? siteId !== null && site_ids.includes(siteId) : !findLeftSite(schedule, siteId)
}
