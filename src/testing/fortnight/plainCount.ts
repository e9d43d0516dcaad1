import { backend } from '../backend'
import { findWords } from './ledger'

interface Row {
  shift: string | null
  /** As it was when the shift began. */
  site: string | null
  type: string
  content: string
  second: number
  isLate: boolean
  metadata: Record<string, unknown> | null
}

interface ShiftRow {
  id: string
  site: string
  checkpoints: { id: string; required_cadence_min: number | null }[]
  positions: number
  hours: string[] | null
  /** Checkpoints that somebody scanned who shares the watch. */
  shared: string[]
}

export interface Count {
  incidents: number
  scans: number
  /** Too far from their checkpoint. */
  doubts: number
  /** As reports count them: a code read again within five minutes belongs to the same visit. */
  visits: number
  photos: number
  positions: number
  /** Percent; null for a site without checkpoints, and for a visit in which nothing was due and nothing scanned. */
  compliance: number | null
  /** Without those of the talk with the assistant. */
  words: string[]
  /** What colleagues wrote soon after an incident stands beside it. Check-ins after a corrected end are in no paper. */
  optionalWords: string[]
  /** As they are paid (ms); null for a shift too short. */
  hours?: number[]
  /** When its entries say that it began and ended (ms), as far as they do. One that came after a correction keeps its time. */
  told: { PATROL_START?: number; PATROL_END?: number }
}

/** What the stored rows say of each shift, counted without any of the app's own reading. */
export async function countRows(agencyId: string): Promise<Map<string, Count>> {
  const rows = await backend.sql<Row>(
    `select e.shift_id as shift, s.original_site_id as site, e.type, e.content, e.metadata,
       extract(epoch from e.timestamp)::float8 as second, e.created_at > e.timestamp + interval '1 day' as "isLate"
     from log_entries e left join shifts s on s.id = e.shift_id where e.organization_id = $1 order by e.timestamp`,
    [agencyId],
  )
  const shifts = await backend.sql<ShiftRow>(
    `select id, original_site_id as site, checkpoints, (select count(*)::int from guard_paths p where p.shift_id = s.id) as positions,
       (select json_build_array(t.start_time, t.end_time) from time_logs t where t.shift_id = s.id) as hours,
       array(select distinct checkpoint_id from list_colleague_scans(s.id) where is_shared and checkpoint_id is not null) as shared
     from shifts s where organization_id = $1`,
    [agencyId],
  )
  return new Map(
    shifts.map(({ id, site, checkpoints, positions, hours, shared }) => {
      const own = rows.filter(({ shift }) => shift === id)
      const ofColleagues = rows.filter((row) => row.site === site && row.shift !== id)
      const scans = own.filter(({ type }) => type === 'SCAN')
      const seen = new Set(scans.map(({ metadata }) => metadata?.checkpointId))
      const visited = new Set([...seen, ...shared])
      const expected = new Set([...visited, ...checkpoints.map((checkpoint) => checkpoint.id)])
      const [start = 0, end = 0] = hours?.map((time) => Date.parse(time)) ?? []
      const isDue = checkpoints.some((checkpoint) => end - start >= (checkpoint.required_cadence_min ?? 60) * 60_000)
      const count = {
        incidents: own.filter(({ type }) => type === 'INCIDENT').length,
        scans: scans.length,
        doubts: scans.filter(({ metadata }) => metadata?.scanVerified === false).length,
        visits: countVisits(scans),
        photos: own.reduce((sum, { metadata }) => sum + countPaths(metadata), 0),
        positions,
        // Whoever stays at the gate while a colleague walks has none.
        compliance:
          (isDue && shared.length === 0) || (checkpoints.length > 0 && seen.size > 0)
            ? Math.round((100 * visited.size) / expected.size)
            : null,
        words: findWords(JSON.stringify(own.filter(({ type }) => type !== 'CHAT'))),
        optionalWords: findWords(
          JSON.stringify([
            ...ofColleagues.filter((row) => own.some((one) => isSoonAfter(row, one))),
            ...own.filter(({ metadata, second }) => metadata?.isManualCheckIn === true && second * 1000 > end),
          ]),
        ),
        hours: hours?.map((time) => Date.parse(time)),
        told: Object.fromEntries(
          own.filter(({ isLate }) => !isLate).map(({ metadata, second }) => [metadata?.action, second * 1000]),
        ),
      }
      return [id, count]
    }),
  )
}

const isSoonAfter = (row: Row, incident: Row) =>
  incident.type === 'INCIDENT' && row.second >= incident.second && row.second <= incident.second + 4 * 3600

function countVisits(scans: Row[]): number {
  const lastVisits = new Map<unknown, number>()
  let visits = 0
  for (const { metadata, second } of scans) {
    if (second - (lastVisits.get(metadata?.checkpointId) ?? 0) < 300) continue
    lastVisits.set(metadata?.checkpointId, second)
    visits++
  }
  return visits
}

function countPaths(metadata: Row['metadata']): number {
  const { photos, storagePath, storagePaths } = metadata ?? {}
  return [photos, storagePath, storagePaths].flat().filter(Boolean).length
}
