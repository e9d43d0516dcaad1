import { backend } from '../backend'
import { findWords } from './ledger'

interface Row {
  shift: string | null
  type: string
  content: string
  second: number
  isLate: boolean
  metadata: Record<string, unknown> | null
}

interface ShiftRow {
  id: string
  checkpoints: { id: string; required_cadence_min: number | null }[]
  positions: number
  hours: string[] | null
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
  /** As they are paid (ms); null for a shift too short. */
  hours?: number[]
  /** When its entries say that it began and ended (ms), as far as they do. One that came after a correction keeps its time. */
  told: { PATROL_START?: number; PATROL_END?: number }
}

/** What the stored rows say of each shift, counted without any of the app's own reading. */
export async function countRows(agencyId: string): Promise<Map<string, Count>> {
  const rows = await backend.sql<Row>(
    `select shift_id as shift, type, content, metadata, extract(epoch from timestamp)::float8 as second,
       created_at > timestamp + interval '1 day' as "isLate"
     from log_entries where organization_id = $1 order by timestamp`,
    [agencyId],
  )
  const shifts = await backend.sql<ShiftRow>(
    `select id, checkpoints, (select count(*)::int from guard_paths p where p.shift_id = s.id) as positions,
       (select json_build_array(t.start_time, t.end_time) from time_logs t where t.shift_id = s.id) as hours
     from shifts s where organization_id = $1`,
    [agencyId],
  )
  return new Map(
    shifts.map(({ id, checkpoints, positions, hours }) => {
      const own = rows.filter(({ shift }) => shift === id)
      const scans = own.filter(({ type }) => type === 'SCAN')
      const seen = new Set(scans.map(({ metadata }) => metadata?.checkpointId))
      const expected = new Set([...seen, ...checkpoints.map((checkpoint) => checkpoint.id)])
      const [start = 0, end = 0] = hours?.map((time) => Date.parse(time)) ?? []
      const isDue = checkpoints.some((checkpoint) => end - start >= (checkpoint.required_cadence_min ?? 60) * 60_000)
      const count = {
        incidents: own.filter(({ type }) => type === 'INCIDENT').length,
        scans: scans.length,
        doubts: scans.filter(({ metadata }) => metadata?.scanVerified === false).length,
        visits: countVisits(scans),
        photos: own.reduce((sum, { metadata }) => sum + countPaths(metadata), 0),
        positions,
        compliance:
          isDue || (checkpoints.length > 0 && seen.size > 0) ? Math.round((100 * seen.size) / expected.size) : null,
        words: findWords(JSON.stringify(own.filter(({ type }) => type !== 'CHAT'))),
        hours: hours?.map((time) => Date.parse(time)),
        told: Object.fromEntries(
          own.filter(({ isLate }) => !isLate).map(({ metadata, second }) => [metadata?.action, second * 1000]),
        ),
      }
      return [id, count]
    }),
  )
}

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
