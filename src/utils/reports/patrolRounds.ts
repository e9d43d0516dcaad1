import type { CheckpointVisits } from '../../types/structuredReport'

export interface CheckpointScan {
  /** The same for all scans of one checkpoint. */
  key: string
  name: string
  scanMethod: string
  timestamp: number
  /** Whether the scan proved the place. */
  verified: boolean
}

/** A code that is read twice, or again after a failed try, tells of one visit. */
const SAME_VISIT_MS = 5 * 60_000

/** Each checkpoint's visits by round, in the order of the walk; those that nobody came to stand at the end. */
export function gatherVisits(
  scans: CheckpointScan[],
  checkpoints: Pick<CheckpointScan, 'key' | 'name' | 'scanMethod'>[],
): CheckpointVisits[] {
  const rounds = splitIntoRounds(scans)
  const known = new Set(checkpoints.map(({ key }) => key))
  const others = new Map(scans.filter(({ key }) => !known.has(key)).map((scan) => [scan.key, scan]))
  const order = [...new Set(scans.map(({ key }) => key))]
  const findPlace = ({ key }: { key: string }) => (order.includes(key) ? order.indexOf(key) : order.length)
  return [...checkpoints, ...others.values()]
    .sort((one, other) => findPlace(one) - findPlace(other))
    .map(({ key, name, scanMethod }) => ({
      name,
      scanMethod,
      rounds: rounds.map((round) => {
        const scan = round.find((visit) => visit.key === key)
        return scan ? { timestamp: scan.timestamp, verified: scan.verified } : null
      }),
    }))
}

/** A round ends before a checkpoint comes up again, at the longest pause since its last visit. */
function splitIntoRounds(scans: CheckpointScan[]): CheckpointScan[][] {
  const rounds: CheckpointScan[][] = []
  let round: CheckpointScan[] = []
  for (const scan of scans) {
    const last = round.findIndex(({ key }) => key === scan.key)
    const earlier = round[last]
    if (earlier && scan.timestamp - earlier.timestamp < SAME_VISIT_MS) {
      if (!earlier.verified) round[last] = scan
      continue
    }
    round.push(scan)
    if (!earlier) continue
    const pauses = round.slice(last + 1).map(({ timestamp }, i) => timestamp - (round[last + i]?.timestamp ?? 0))
    const end = last + 1 + pauses.indexOf(Math.max(...pauses))
    rounds.push(round.slice(0, end))
    round = round.slice(end)
  }
  return round.length > 0 ? [...rounds, round] : rounds
}

export function listMissedCheckpoints(visits: CheckpointVisits[]): string[] {
  return visits.filter(({ rounds }) => !rounds.some(Boolean)).map(({ name }) => name)
}
