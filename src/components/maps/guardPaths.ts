import type { MapGuard } from '../../types/maps'
import type { GeoPoint } from '../../types/site'
import { simplifyPath } from '../../utils/locationSampling'
import { type Feature, isOnEarth, removeAll, setSource, toLine, toPoint } from './features'
import { GUARDS_LAYER } from './guardDots'
import type { Renderer } from './loadRenderer'
import type { Marker, RendererMap } from './renderer'

const PATH = { source: 'guard-path-source', glow: 'guard-path-glow-layer', line: 'guard-path-layer' }
const ARROWS = { source: 'guard-direction-source', layer: 'guard-direction-layer' }
const ARROW_COUNT = 8
const ARROW_IMAGE = 'navigation'
const DOT_RADIUS_PX = 6
const COMPARISON_COLOURS = ['#22d3ee', '#f59e0b']
const ROUNDED = { 'line-join': 'round', 'line-cap': 'round' } as const

/** The walked paths: one officer's with arrows and ends, or everybody's side by side. */
export class GuardPaths {
  private ends: Marker[] = []
  private comparedIds: string[] = []

  constructor(
    private readonly renderer: Renderer,
    private readonly map: RendererMap,
  ) {
    // Not every style of the provider brings this picture.
    map.on('styleimagemissing', ({ id }) => {
      const arrow = id === ARROW_IMAGE && drawArrow()
      if (arrow) map.addImage(id, arrow, { sdf: true, pixelRatio: 2 })
    })
  }

  show(guards: MapGuard[], selectedGuardId: string | null | undefined, isComparison: boolean): void {
    this.clearEnds()
    const compared = isComparison ? guards : []
    this.removeComparison(this.comparedIds.filter((id) => !compared.some((guard) => guard.id === id)))
    this.comparedIds = compared.map(({ id }) => id)
    if (compared.length > 0) {
      removeAll(this.map, { layers: [PATH.line, PATH.glow, ARROWS.layer], sources: [PATH.source, ARROWS.source] })
      for (const [index, guard] of compared.entries()) this.showCompared(guard, index)
      return
    }
    const guard = guards.find(({ id }) => id === selectedGuardId) ?? guards[0]
    this.showOne(readPath(guard))
  }

  end(): void {
    this.clearEnds()
  }

  private showOne(path: GeoPoint[]): void {
    const [first] = path
    const last = path.at(-1)
    const times = { pointCount: path.length, startTime: first?.timestamp, endTime: last?.timestamp }
    setSource(this.map, PATH.source, path.length > 1 ? [toLine(path, times)] : [], { lineMetrics: true })
    setSource(this.map, ARROWS.source, findArrows(path))
    this.addPathLayers()
    if (first) this.addEnd('guard-start-marker', 'Start', first)
    if (last && path.length > 1) this.addEnd('guard-end-marker', 'Current', last)
  }

  private showCompared({ id, name, pathColor, ...guard }: MapGuard, index: number): void {
    const path = readPath(guard)
    const { source, glow, line } = comparisonIds(id)
    if (path.length < 2) {
      this.removeComparison([id])
      return
    }
    const colour = pathColor ?? COMPARISON_COLOURS[Math.min(index, 1)]
    setSource(this.map, source, [toLine(path, { guardId: id, guardName: name })], { lineMetrics: true })
    if (this.map.getLayer(line)) {
      this.map.setPaintProperty(line, 'line-color', colour)
      this.map.setPaintProperty(glow, 'line-color', colour)
      return
    }
    this.addLine(glow, source, { 'line-color': colour, 'line-width': 8, 'line-opacity': 0.2, 'line-blur': 4 })
    this.addLine(line, source, { 'line-color': colour, 'line-width': 4, 'line-opacity': 0.9 })
  }

  private addPathLayers(): void {
    if (this.map.getLayer(PATH.line)) return
    this.addLine(PATH.glow, PATH.source, {
      'line-color': '#0ea5e9',
      'line-width': 8,
      'line-opacity': 0.3,
      'line-blur': 4,
    })
    this.addLine(PATH.line, PATH.source, {
      'line-width': 4,
      'line-opacity': 0.9,
      // Brighter towards where the officer is now.
      'line-gradient': [
        'interpolate',
        ['linear'],
        ['line-progress'],
        ...[0, 'rgba(56, 189, 248, 0.4)', 0.5, 'rgba(56, 189, 248, 0.7)', 1, 'rgba(56, 189, 248, 1)'],
      ],
    })
    this.map.addLayer(
      {
        id: ARROWS.layer,
        type: 'symbol',
        source: ARROWS.source,
        layout: {
          'icon-image': ARROW_IMAGE,
          'icon-size': 0.5,
          'icon-rotate': ['get', 'bearing'],
          'icon-rotation-alignment': 'map',
          'icon-allow-overlap': true,
          'icon-ignore-placement': true,
        },
        paint: { 'icon-color': '#38bdf8', 'icon-opacity': 0.8 },
      },
      this.beneathGuards(),
    )
  }

  private addLine(id: string, source: string, paint: object): void {
    this.map.addLayer({ id, type: 'line', source, layout: ROUNDED, paint }, this.beneathGuards())
  }

  private beneathGuards(): string | undefined {
    return this.map.getLayer(GUARDS_LAYER) ? GUARDS_LAYER : undefined
  }

  private removeComparison(guardIds: string[]): void {
    for (const id of guardIds) {
      const { source, glow, line } = comparisonIds(id)
      removeAll(this.map, { layers: [line, glow], sources: [source] })
    }
  }

  private addEnd(id: string, label: string, point: GeoPoint): void {
    const element = document.createElement('div')
    element.id = id
    element.className = `map-path-end ${id}`
    element.textContent = label
    const marker = new this.renderer.Marker({ element, anchor: 'bottom', offset: [0, DOT_RADIUS_PX] })
    this.ends.push(marker.setLngLat(point).addTo(this.map))
  }

  private clearEnds(): void {
    for (const marker of this.ends.splice(0)) marker.remove()
  }
}

function comparisonIds(guardId: string) {
  return {
    source: `comparison-path-source-${guardId}`,
    glow: `comparison-path-glow-${guardId}`,
    line: `comparison-path-layer-${guardId}`,
  }
}

function readPath(guard: Pick<MapGuard, 'path'> | undefined): GeoPoint[] {
  const points = (guard?.path ?? []).filter(isOnEarth)
  return simplifyPath(points, { maxPoints: 500, minDistanceMeters: 4 })
}

function drawArrow(): ImageData | null {
  const canvas = document.createElement('canvas')
  canvas.width = 64
  canvas.height = 64
  const surface = canvas.getContext('2d')
  if (!surface) return null
  surface.beginPath()
  for (const [x, y] of [
    [32, 8],
    [52, 54],
    [32, 43],
    [12, 54],
  ] as const)
    surface.lineTo(x, y)
  surface.fill()
  return surface.getImageData(0, 0, 64, 64)
}

/** About eight arrows along any path, each in the direction of walking. */
export function findArrows(path: GeoPoint[]): Feature[] {
  const step = Math.max(1, Math.floor(path.length / ARROW_COUNT))
  const arrows: Feature[] = []
  for (let index = step; index < path.length - 1; index += step) {
    const [before, point, after] = [path[index - 1], path[index], path[index + 1]]
    if (before && point && after) arrows.push(toPoint(point.lat, point.lng, { bearing: findBearing(before, after) }))
  }
  return arrows
}

function findBearing(from: GeoPoint, to: GeoPoint): number {
  const toRadians = (degrees: number) => (degrees * Math.PI) / 180
  const [lat1, lat2, turn] = [toRadians(from.lat), toRadians(to.lat), toRadians(to.lng - from.lng)]
  const y = Math.sin(turn) * Math.cos(lat2)
  const x = Math.cos(lat1) * Math.sin(lat2) - Math.sin(lat1) * Math.cos(lat2) * Math.cos(turn)
  return (Math.atan2(y, x) * 180) / Math.PI
}
