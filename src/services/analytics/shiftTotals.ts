import { createLogger } from '../../config/logger'
import { logFailure, readAnswer } from '../backend/backendAnswers'
import { requireBackendClient } from '../backendClient'
import { cacheService } from '../cacheService'

const logger = createLogger('AnalyticsService')

/** The operations of one screen ask for the same sums at once. */
const SHARING_MS = 10_000

/** What an officer did at one site, or without a site, as the database adds it up. */
export interface ShiftTotals {
  guard_id: string
  guard_name: string | null
  site_id: string | null
  site_name: string | null
  shift_count: number
  total_hours: number
  min_hours: number
  max_hours: number
  /** Shifts with a compliance score. */
  scored_count: number
  score_sum: number
  last_date: string
}

interface ShiftFilters {
  endDate?: string
  siteId?: string
  guardId?: string
}

/** Those with the newest reports first, so that the first row of an officer or site has the newest name. */
export function readShiftTotals(
  organizationId: string,
  startDate: string,
  { endDate, siteId, guardId }: ShiftFilters = {},
): Promise<ShiftTotals[]> {
  const request = {
    p_organization_id: organizationId,
    p_start_date: startDate,
    p_end_date: endDate,
    p_site_id: siteId,
    p_guard_id: guardId,
  }
  const fetchTotals = async () => {
    const totals = readAnswer<ShiftTotals[]>(requireBackendClient().rpc('get_shift_totals', request))
    const rows = await logFailure(logger, 'Error fetching shift totals:', totals)
    return rows.sort((one, other) => (one.last_date < other.last_date ? 1 : one.last_date > other.last_date ? -1 : 0))
  }
  return cacheService.getOrFetch(`shift_totals:${JSON.stringify(request)}`, fetchTotals, SHARING_MS)
}

/** Pictures by officer; figures without them are still figures. */
export async function readAvatars(organizationId: string): Promise<Map<string, string>> {
  const fetchAvatars = () =>
    readAnswer<{ id: string; avatar_url: string }[]>(
      requireBackendClient()
        .from('profiles')
        .select('id, avatar_url')
        .eq('organization_id', organizationId)
        .not('avatar_url', 'is', null),
    )
  const rows = await cacheService.getOrFetch(`avatars:${organizationId}`, fetchAvatars, SHARING_MS).catch(() => [])
  return new Map(rows.map((row) => [row.id, row.avatar_url]))
}

type Summand = 'shift_count' | 'total_hours' | 'scored_count' | 'score_sum'

export function sumOf(rows: ShiftTotals[], column: Summand): number {
  return rows.reduce((sum, row) => sum + row[column], 0)
}

/** With one decimal; 0 without scores. */
export function averageScore(rows: ShiftTotals[]): number {
  return roundTo(sumOf(rows, 'score_sum') / (sumOf(rows, 'scored_count') || 1), 1)
}

/** Hours with two decimals; 0 without shifts. */
export function averageDuration(rows: ShiftTotals[]): number {
  return roundTo(sumOf(rows, 'total_hours') / (sumOf(rows, 'shift_count') || 1), 2)
}

export function roundTo(value: number, decimals: number): number {
  const factor = 10 ** decimals
  return Math.round(value * factor) / factor
}
