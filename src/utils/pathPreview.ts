import type { ActiveGuard } from '../types/guard'
import type { Checkpoint, GeoPoint } from '../types/site'
import { downsamplePath, simplifyPath } from './locationSampling'

/** What the preview reads of an officer. */
export type MappedGuard = Pick<ActiveGuard, 'id' | 'currentLocation'> & { path?: GeoPoint[]; pathColor?: string }

interface Place {
  lat: number
  lng: number
}

export interface PathPreviewInput {
  site?: { location?: Place } | null
  checkpoints?: Pick<Checkpoint, 'location'>[]
  guards?: MappedGuard[]
  heatmapData?: Place[]
  highlightLocation?: Place | null
}

interface CanvasPoint {
  x: number
  y: number
}

export interface PathPreview {
  site: CanvasPoint | null
  checkpoints: CanvasPoint[]
  guards: { id: string; color: string; position: CanvasPoint | null; outline: string | null }[]
  heat: CanvasPoint[]
  highlight: CanvasPoint | null
}

const CANVAS = 1000
const MARGIN = 72
const FALLBACK_PLACE = { lat: 39.8283, lng: -98.5795 }
const GUARD_COLORS = ['#22d3ee', '#f59e0b', '#10b981', '#ef4444']
/** Degrees. */
const MIN_WIDENING = 0.0008
const MIN_SPAN = 0.001

/** Where everything lies on a square of 1000 units, north up. */
export function drawPathPreview(input: PathPreviewInput): PathPreview {
  const place = input.site?.location
  // Sites without a place are stored at 0, 0: the patrol would shrink to a dot.
  const site = place?.lat || place?.lng ? toUsable(place) : null
  const highlight = toUsable(input.highlightLocation)
  const checkpoints = (input.checkpoints ?? []).map(({ location }) => location).filter(isUsable)
  const heat = downsamplePath((input.heatmapData ?? []).filter(isUsable), { maxPoints: 900 })
  const guards = (input.guards ?? []).map((guard, i) => {
    const path = simplifyPath((guard.path ?? []).filter(isUsable), { maxPoints: 240, minDistanceMeters: 4 })
    const position = toUsable(guard.currentLocation) ?? path.at(-1) ?? null
    return { id: guard.id, color: guard.pathColor ?? (GUARD_COLORS[i % GUARD_COLORS.length] as string), path, position }
  })
  const project = createProjection(
    [site, highlight, ...checkpoints, ...heat, ...guards.flatMap(({ path, position }) => [...path, position])].filter(
      isUsable,
    ),
  )
  return {
    site: site && project(site),
    checkpoints: checkpoints.map(project),
    guards: guards.map(({ path, position, ...guard }) => ({
      ...guard,
      position: position && project(position),
      outline: path.length > 1 ? toOutline(path.map(project)) : null,
    })),
    heat: heat.map(project),
    highlight: highlight && project(highlight),
  }
}

function createProjection(places: Place[]): (place: Place) => CanvasPoint {
  const known = places.length > 0 ? places : [FALLBACK_PLACE]
  const [west, spanLng] = widen(known.map(({ lng }) => lng))
  const [south, spanLat] = widen(known.map(({ lat }) => lat))
  const room = CANVAS - 2 * MARGIN
  return ({ lat, lng }) => ({
    x: MARGIN + ((lng - west) / spanLng) * room,
    y: MARGIN + (1 - (lat - south) / spanLat) * room,
  })
}

function widen(values: number[]): [edge: number, span: number] {
  const [lowest, highest] = [Math.min(...values), Math.max(...values)]
  const widening = Math.max((highest - lowest) * 0.15, MIN_WIDENING)
  return [lowest - widening, Math.max(highest - lowest + 2 * widening, MIN_SPAN)]
}

function toOutline(points: CanvasPoint[]): string {
  return points.map(({ x, y }, i) => `${i === 0 ? 'M' : 'L'} ${x.toFixed(2)} ${y.toFixed(2)}`).join(' ')
}

function toUsable<P extends Place>(place: P | null | undefined): P | null {
  return isUsable(place) ? place : null
}

function isUsable<P extends Place>(place: P | null | undefined): place is P {
  return Number.isFinite(place?.lat) && Number.isFinite(place?.lng)
}
