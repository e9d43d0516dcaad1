import { calculateDistance } from '../../../src/utils/distance.ts'
import { answerInvoke } from '../_shared/answers.ts'
import { type Caller, requireCaller } from '../_shared/caller.ts'
import { unwrap } from '../_shared/clients.ts'

/** No officer travels faster on duty; a position that asks for more was made up. */
const MAX_SPEED_MPS = 70
/** Two fixes close in time differ by their errors, not by a journey. */
const MIN_INTERVAL_S = 10
/** The end of the year 9999, past which the database reads no time. */
const END_OF_CALENDAR_MS = Date.UTC(10000, 0)

interface Position {
  lat: number
  lng: number
  accuracy: number
  timestamp: number
}

interface PathPoint {
  location_lat: number
  location_lng: number
  timestamp: string
}

// A second opinion on the position of a checkpoint scan. The scan is stored whatever it says. Times are compared among
// those of the phone alone: its clock may be wrong by hours.
Deno.serve(
  answerInvoke(async ({ position }, request) => {
    const caller = await requireCaller(request)
    if (!isPosition(position)) return { valid: false, reason: 'no valid position' }
    const last = await findLastPoint(caller, position.timestamp)
    if (last && measureSpeed(last, position) > MAX_SPEED_MPS) return { valid: false, reason: 'impossible speed' }
    return { valid: true }
  }),
)

function isPosition(value: unknown): value is Position {
  const { lat, lng, accuracy, timestamp } = (value ?? {}) as Record<string, unknown>
  return (
    [lat, lng, accuracy, timestamp].every(Number.isFinite) &&
    Math.abs(Number(lat)) <= 90 &&
    Math.abs(Number(lng)) <= 180 &&
    Number(accuracy) >= 0 &&
    Number(timestamp) > 0 &&
    Number(timestamp) < END_OF_CALENDAR_MS
  )
}

async function findLastPoint({ client, id }: Caller, before: number): Promise<PathPoint | undefined> {
  const path = client.from('guard_paths').select('location_lat, location_lng, timestamp').eq('user_id', id)
  const [point] = unwrap(
    await path
      .lt('timestamp', new Date(before).toISOString())
      .order('timestamp', { ascending: false })
      .limit(1)
      .returns<PathPoint[]>(),
  )
  return point
}

function measureSpeed(from: PathPoint, to: Position): number {
  const distanceM = calculateDistance(from.location_lat, from.location_lng, to.lat, to.lng) - to.accuracy
  const seconds = (to.timestamp - Date.parse(from.timestamp)) / 1000
  return distanceM / Math.max(MIN_INTERVAL_S, seconds)
}
