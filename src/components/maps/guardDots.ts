import type { MapGuard } from '../../types/maps'
import { calculateDistance } from '../../utils/distance'
import { isOnEarth, setSource, toPoint } from './features'
import { PulsingDotImage } from './pulsingDotImage'
import type { RendererMap } from './renderer'

const GUARDS_SOURCE = 'guards-source'
export const GUARDS_LAYER = 'guards-layer'
export const GUARDS_HALO = 'guards-halo'
const DOT_IMAGE = 'pulsing-dot'

const GLIDE_MS = 2000
/** A fix wanders this far while the officer stands still. */
const MIN_MOVE_M = 5

/** One officer's glide from the last reported position to the newest. */
interface Glide {
  id: string
  name: string
  status: string
  startLat: number
  startLng: number
  targetLat: number
  targetLng: number
  startTime: number
}

/** Officers as dots that glide to each new position. They are many and move often, so they are points of one source. */
export class GuardDots {
  private readonly glides = new Map<string, Glide>()
  private readonly image: PulsingDotImage
  private frame = 0
  private lastDrawnAt = 0
  private hasMapLoaded = false

  constructor(
    private readonly map: RendererMap,
    onSelect: (guardId: string) => void,
  ) {
    this.image = new PulsingDotImage(map)
    map.once('load', () => {
      this.hasMapLoaded = true
    })
    map.on('click', GUARDS_LAYER, ({ features }) => {
      const id = features?.[0]?.properties?.id
      if (typeof id === 'string') onSelect(id)
    })
    map.on('mouseenter', GUARDS_LAYER, () => setCursor(map, 'pointer'))
    map.on('mouseleave', GUARDS_LAYER, () => setCursor(map, ''))
  }

  /** After each change of style the map has forgotten images and layers. */
  addLayers(): void {
    const { map } = this
    if (!map.hasImage(DOT_IMAGE)) map.addImage(DOT_IMAGE, this.image, { pixelRatio: 2 })
    if (map.getSource(GUARDS_SOURCE)) return
    setSource(map, GUARDS_SOURCE, [])
    map.addLayer({
      id: GUARDS_HALO,
      type: 'circle',
      source: GUARDS_SOURCE,
      paint: { 'circle-radius': 20, 'circle-color': '#10b981', 'circle-opacity': 0.2, 'circle-blur': 0.5 },
    })
    map.addLayer({
      id: GUARDS_LAYER,
      type: 'symbol',
      source: GUARDS_SOURCE,
      layout: {
        'icon-image': DOT_IMAGE,
        'icon-allow-overlap': true,
        // Where names would cover each other, the dot stays without its name.
        'text-optional': true,
        'text-field': ['get', 'name'],
        'text-font': ['Open Sans Bold', 'Arial Unicode MS Bold'],
        'text-offset': [0, 1.5],
        'text-anchor': 'top',
        'text-size': 12,
      },
      paint: { 'text-color': '#ffffff', 'text-halo-color': '#000000', 'text-halo-width': 1 },
    })
    this.draw(performance.now())
    this.start()
  }

  setGuards(guards: MapGuard[]): void {
    // A dot on its way changes the map at every frame, which would then take until its arrival to load.
    const startTime = performance.now() - (this.hasMapLoaded ? 0 : GLIDE_MS)
    const listed = new Set<string>()
    for (const { id, name, status, currentLocation } of guards) {
      if (!isOnEarth(currentLocation)) continue
      const { lat, lng } = currentLocation
      listed.add(id)
      this.glides.set(id, moveGlide(this.glides.get(id), { id, name, status }, lat, lng, startTime))
    }
    for (const id of this.glides.keys()) if (!listed.has(id)) this.glides.delete(id)
    this.start()
  }

  end(): void {
    cancelAnimationFrame(this.frame)
    this.image.end()
  }

  private start(): void {
    cancelAnimationFrame(this.frame)
    this.frame = requestAnimationFrame((now) => this.animate(now))
  }

  /** Runs only while a dot is on its way; the next report starts it again. */
  private animate(now: number): void {
    const isDue = now - this.lastDrawnAt >= minFrameMs(this.glides.size)
    if (isDue) this.draw(now)
    const isSettled = isDue && [...this.glides.values()].every(({ startTime }) => now - startTime >= GLIDE_MS)
    if (!isSettled) this.frame = requestAnimationFrame((next) => this.animate(next))
  }

  private draw(now: number): void {
    if (!this.map.getSource(GUARDS_SOURCE)) return
    this.lastDrawnAt = now
    const points = [...this.glides.values()].map((glide) => {
      const progress = Math.min((now - glide.startTime) / GLIDE_MS, 1)
      const eased = progress * (2 - progress)
      const lat = glide.startLat + (glide.targetLat - glide.startLat) * eased
      const lng = glide.startLng + (glide.targetLng - glide.startLng) * eased
      return toPoint(lat, lng, { id: glide.id, name: glide.name, status: glide.status })
    })
    setSource(this.map, GUARDS_SOURCE, points)
  }
}

export function moveGlide(
  glide: Glide | undefined,
  officer: Pick<Glide, 'id' | 'name' | 'status'>,
  lat: number,
  lng: number,
  startTime: number,
): Glide {
  const arrival = { ...officer, targetLat: lat, targetLng: lng }
  if (!glide) return { ...arrival, startLat: lat, startLng: lng, startTime: startTime - GLIDE_MS }
  const { targetLat: startLat, targetLng: startLng } = glide
  if (calculateDistance(startLat, startLng, lat, lng) < MIN_MOVE_M) return { ...glide, ...officer }
  return { ...arrival, startLat, startLng, startTime }
}

/** Many dots at once are drawn less often. */
function minFrameMs(count: number): number {
  if (count > 50) return 66
  return count > 30 ? 33 : 0
}

function setCursor(map: RendererMap, cursor: string): void {
  map.getCanvas().style.cursor = cursor
}
