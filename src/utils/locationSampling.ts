import { calculateDistance } from './distance'

interface Position {
  lat: number
  lng: number
}

/** At most `budget` indices into a list of `count` items, evenly spread, always with the first and the last. */
export function sampleIndicesEvenly(count: number, budget: number): number[] {
  if (count <= budget) return Array.from({ length: count }, (_, index) => index)
  const last = count - 1
  const steps = Math.max(2, budget) - 1
  const indices = Array.from({ length: steps + 1 }, (_, step) => Math.round((step / steps) * last))
  return [...new Set(indices)]
}

/** Drops points that add no visible movement, then thins what is left. */
export function simplifyPath<Point extends Position>(
  path: Point[],
  { maxPoints = 400, minDistanceMeters = 5 } = {},
): Point[] {
  const [first, ...inner] = path
  const last = inner.pop()
  if (!first || !last || inner.length === 0) return path
  const retained = [first]
  let reference = first
  for (const point of inner) {
    if (calculateDistance(reference.lat, reference.lng, point.lat, point.lng) < minDistanceMeters) continue
    retained.push(point)
    reference = point
  }
  if (reference !== last) retained.push(last)
  return downsamplePath(retained, { maxPoints })
}

export function downsamplePath<Point extends Position>(path: Point[], { maxPoints = 1500 } = {}): Point[] {
  if (path.length <= maxPoints) return path
  return sampleIndicesEvenly(path.length, maxPoints).map((index) => path[index] as Point)
}
