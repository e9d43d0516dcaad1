import type { SupabaseClient } from '@supabase/supabase-js'
import { type ClientOfSite, isSameClient } from '../../../../src/utils/clientOfSite.ts'
import { unwrap } from '../clients.ts'
import type { ReportPeriod, Told } from './period.ts'
import type { ShiftClient } from './rows.ts'
import { findLeftSite, findToldSite, isWantedOfficer, isWantedSite, type ScheduleRow } from './schedule.ts'

/** What one report is to tell, and what it has found out on the way. */
export interface ReportScope {
  client: SupabaseClient
  schedule: ScheduleRow
  period: ReportPeriod
  /** Of chosen sites, clients read only the shifts for them. */
  isForClients: boolean
  /** For sites without a time zone. */
  usualZone: string
  /** Whether what was read so far lacks shifts for another client. */
  hasLeftOut: boolean
  /** Whether it lacks what others than the chosen officers did. */
  lacksOfficers: boolean
  /** Names that several sites have, once they were asked for. */
  sharedNames?: Promise<Set<string>>
}

/** Reports are built past all row rules: this filter alone keeps agencies apart. */
export function selectRows<Row>({ client, schedule }: ReportScope, table: string, columns: string) {
  return client.from(table).select<string, Row>(columns).eq('organization_id', schedule.organization_id)
}

/** Each site goes on where it stopped: it may have joined later, or been away by a slip. */
export function findTold({ schedule, period: { told } }: ReportScope, siteId: string | null) {
  return told && findToldSite(schedule, siteId ?? '', told)
}

/** Where the mails before this one have stopped, at all of its sites: the earliest first. */
export function listStops(scope: ReportScope): Told[] {
  const { told } = scope.period
  const { site_ids: siteIds, told_sites } = scope.schedule
  const ids = siteIds?.length ? siteIds : Object.keys(told_sites)
  const stops = told ? [told, ...ids.flatMap((id) => findTold(scope, id) ?? [])] : []
  return stops.sort((one, other) => Date.parse(one.at) - Date.parse(other.at))
}

/** Whether no earlier mail has told what was recorded at the site. */
export function isNewAt(
  scope: ReportScope,
  siteId: string | null,
  { first_date, created_at, given_at }: { first_date: string; created_at: string; given_at?: string | null },
): boolean {
  const { told, days } = scope.period
  const own = findTold(scope, siteId)
  const cameAt = Date.parse(given_at ?? created_at)
  if (own) return first_date > own.day || cameAt >= Date.parse(own.at)
  // An evening's mail has told its own day, but not the night after it.
  const isOfNight = told !== null && first_date >= told.day && cameAt >= Date.parse(told.at)
  return first_date >= days[0] || isOfNight
}

/** Whether its readers may and want to know of the shift, or of what belongs to none. */
export function isTold(
  scope: ReportScope,
  officerId: string,
  siteId: string | null,
  shift: ShiftClient | null,
): boolean {
  if (!isWantedSite(scope.schedule, siteId) || !isForReaders(scope, siteId, shift)) return false
  const isWanted = isWantedOfficer(scope.schedule, officerId)
  scope.lacksOfficers ||= !isWanted
  return isWanted
}

function isForReaders(scope: ReportScope, siteId: string | null, shift: ShiftClient | null): boolean {
  const { schedule, isForClients } = scope
  const former = schedule.former_client
  const isOfFormer = former !== null && !former.is_deleted
  const owner = former ?? shift?.sites ?? findLeftSite(schedule, siteId)
  // A site may get the name of its client later than its first shifts.
  if (!isOfFormer && (!isForClients || !schedule.site_ids?.length || !shift?.client_name || !owner)) return true
  const isTheirs = shift !== null && owner !== undefined && isSameClient(shift, owner)
  scope.hasLeftOut ||= !isTheirs
  return isTheirs
}

/** Two clients may each have a "Main Gate": the answer calls a shift's site so that no other can be meant. */
export async function prepareNames(scope: ReportScope) {
  scope.sharedNames ??= readSharedNames(scope)
  const shared = await scope.sharedNames
  return <Place extends { site_name: string | null }>(
    place: Place,
    shift: Pick<ClientOfSite, 'client_name'> | null,
  ): Place =>
    shift?.client_name && shared.has(place.site_name ?? '')
      ? { ...place, site_name: `${place.site_name}, ${shift.client_name}` }
      : place
}

async function readSharedNames(scope: ReportScope): Promise<Set<string>> {
  const names = unwrap(await selectRows<{ name: string }>(scope, 'sites', 'name')).map(({ name }) => name)
  return new Set(names.filter((name, index) => names.indexOf(name) !== index))
}
