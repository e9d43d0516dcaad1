import type { CheckpointVisits, ReportCheckpointScan } from '../../types/structuredReport'

export interface CheckpointScan extends ReportCheckpointScan {
  /** The same for all scans of one checkpoint. */
  key: string
}

/** A code that is read twice, or again after a failed try, tells of one visit. */
const SAME_VISIT_MS = 5 * 60_000
/** How many times as long as usual the way to the next checkpoint takes after a rest. */
const REST_FACTOR = 3
/** Of the ways to the next checkpoint, sorted by their time, the one at this place is usual: with two checkpoints half are rests. */
const USUAL_WAY = 1 / 3

/** Each checkpoint's visits by round, in the order of the walk; those that nobody came to stand at the end. */
export function gatherVisits(
  scans: CheckpointScan[],
  checkpoints: Pick<CheckpointScan, 'key' | 'name' | 'scanMethod'>[],
): CheckpointVisits[] {
  const rounds = splitIntoRounds(mergeRepeats(scans))
  const known = new Set(checkpoints.map(({ key }) => key))
  const others = new Map(scans.filter(({ key }) => !known.has(key)).map((scan) => [scan.key, scan]))
  const order = [...new Set(scans.map(({ key }) => key))]
  const findPlace = ({ key }: { key: string }) => (order.includes(key) ? order.indexOf(key) : order.length)
  return [...checkpoints, ...others.values()]
    .sort(
      (one, other) =>
        findPlace(one) - findPlace(other) || one.name.localeCompare(other.name, undefined, { numeric: true }),
    )
    .map(({ key, name, scanMethod }) => ({
      name,
      scanMethod,
      rounds: rounds.map((round) =>
        round
          .filter((visit) => visit.key === key)
          .map(({ timestamp, verified, doubt }) => ({ timestamp, verified, doubt })),
      ),
    }))
}

/** One for each visit, which lasts from its first scan on: the first that proved the place, else the first. */
function mergeRepeats(scans: CheckpointScan[]): CheckpointScan[] {
  const visits: CheckpointScan[][] = []
  for (const scan of scans) {
    const visit = visits.findLast(([first]) => first?.key === scan.key)
    const isRepeat = visit?.[0] && scan.timestamp - visit[0].timestamp < SAME_VISIT_MS
    if (isRepeat) visit.push(scan)
    else visits.push([scan])
  }
  return visits.flatMap((visit) => visit.find(({ verified }) => verified) ?? visit[0] ?? [])
}

/**
 * Finds the rounds that leave out the fewest checkpoints. To come to one twice in a round costs as much as to leave out all
 * of them when as long as usual lies between, and less the sooner it is: so a gate may be passed four times in each round.
 * A rest in a round costs half as much. Among equals, rounds begin after a rest, else where the first one began.
 */
function splitIntoRounds(visits: CheckpointScan[]): CheckpointScan[][] {
  const size = new Set(visits.map(({ key }) => key)).size
  const usualReturnMs = findUsualReturn(visits)
  const pauses = visits.map(({ timestamp }, i) => timestamp - (visits[i - 1]?.timestamp ?? timestamp))
  const restMs = REST_FACTOR * pickSorted(pauses.slice(1), USUAL_WAY)
  const isRest = (i: number) => (pauses[i] ?? 0) >= restMs
  const ratePause = (ms = 0) => size * Math.min(1, ms / usualReturnMs)
  const rateStart = (i: number) => (isRest(i) ? 0 : visits[i]?.key === visits[0]?.key ? 1 : 2)

  /** For the visits before each place: what their best rounds cost, and where the last of these begins. */
  const best = [{ cost: 0, start: 0 }]
  for (let start = 0; start < visits.length; start++) {
    let cost = (best[start]?.cost ?? 0) + (1 + rateStart(start)) / (3 * visits.length)
    const lastVisits = new Map<string, number>()
    for (const [i, { key, timestamp }] of visits.slice(start).entries()) {
      const earlier = lastVisits.get(key)
      if (earlier !== undefined) cost += ratePause(timestamp - earlier)
      if (i > 0 && isRest(start + i)) cost += ratePause(pauses[start + i]) / 2
      lastVisits.set(key, timestamp)
      const total = cost + size - lastVisits.size
      const end = start + i + 1
      if (total < (best[end]?.cost ?? Number.POSITIVE_INFINITY)) best[end] = { cost: total, start }
    }
  }
  const rounds: CheckpointScan[][] = []
  for (let end = visits.length; end > 0; end = best[end]?.start ?? 0) {
    rounds.unshift(visits.slice(best[end]?.start, end))
  }
  return rounds
}

/** The time between two visits of a checkpoint, as most of them have it. */
function findUsualReturn(visits: CheckpointScan[]): number {
  const returns = new Map<string, number[]>()
  const lastVisits = new Map<string, number>()
  for (const { key, timestamp } of visits) {
    const earlier = lastVisits.get(key)
    if (earlier !== undefined) returns.set(key, [...(returns.get(key) ?? []), timestamp - earlier])
    lastVisits.set(key, timestamp)
  }
  return findMiddle([...returns.values()].map(findMiddle))
}

function findMiddle(values: number[]): number {
  return pickSorted(values, 1 / 2)
}

function pickSorted(values: number[], share: number): number {
  return values.toSorted((one, other) => one - other)[Math.floor(values.length * share)] ?? 0
}

export function listMissedCheckpoints(visits: CheckpointVisits[]): string[] {
  return visits.filter(({ rounds }) => rounds.every((round) => round.length === 0)).map(({ name }) => name)
}
