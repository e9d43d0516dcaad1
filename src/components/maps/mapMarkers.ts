import { DEFAULT_CHECKPOINT_CADENCE_MIN, MINUTE_MS } from '../../config/constants'
import type { MapContent, MapPoint } from '../../types/maps'
import type { Checkpoint } from '../../types/site'
import { readTime } from '../../utils/clock'
import { escapeHtml } from '../../utils/escapeHtml'
import { isOnEarth } from './features'
import type { Renderer } from './loadRenderer'
import type { Marker, RendererMap } from './renderer'

interface MarkerPlan {
  key: string
  point: MapPoint
  /** Class names say what the marker looks like; they follow its state. */
  look: string
  /** Escaped HTML. */
  popup: string
  popupOffset: number
  label: string
  onTap?: () => void
}

interface PlacedMarker {
  marker: Marker
  element: HTMLElement
  /** What it shows by now. */
  plan?: MarkerPlan
}

/** Sites, checkpoints and incidents as page elements, kept by key and moved rather than made anew. */
export class MapMarkers {
  private readonly markers = new Map<string, PlacedMarker>()

  constructor(
    private readonly renderer: Renderer,
    private readonly map: RendererMap,
    private readonly onSiteSelect: (siteId: string) => void,
  ) {
    map.getCanvasContainer().addEventListener('click', tapNearest, { capture: true })
  }

  show(content: MapContent): void {
    const plans = [...planSites(content, this.onSiteSelect), ...planCheckpoints(content), ...planIncidents(content)]
    for (const plan of plans) this.place(plan)
    const keys = new Set(plans.map(({ key }) => key))
    for (const [key, { marker }] of this.markers) {
      if (keys.has(key)) continue
      marker.remove()
      this.markers.delete(key)
    }
  }

  end(): void {
    for (const { marker } of this.markers.values()) marker.remove()
    this.markers.clear()
  }

  private place(plan: MarkerPlan): void {
    const known = this.markers.get(plan.key) ?? this.create(plan)
    const { marker, element, plan: shown } = known
    marker.setLngLat(plan.point)
    if (shown?.look !== plan.look) {
      element.classList.remove(...splitClasses(shown?.look))
      element.classList.add(...splitClasses(plan.look))
    }
    if (shown?.popup !== plan.popup) marker.getPopup()?.setHTML(plan.popup)
    if (shown?.label !== plan.label) element.setAttribute('aria-label', plan.label)
    known.plan = plan
  }

  private create({ key, point, popupOffset, onTap }: MarkerPlan): PlacedMarker {
    const element = document.createElement('div')
    element.className = 'map-marker'
    // Any tap beside it closes it, and so does its marker.
    const popup = new this.renderer.Popup({ offset: popupOffset, className: 'map-popup', closeButton: false })
    const marker = new this.renderer.Marker({ element }).setLngLat(point).setPopup(popup).addTo(this.map)
    if (onTap) {
      element.addEventListener('click', (event) => {
        // The map would take it for a tap on the ground, so the popup is opened here.
        event.stopPropagation()
        marker.togglePopup()
        onTap()
      })
      // The renderer opens the popup on these keys.
      element.addEventListener('keypress', ({ code }) => {
        if (code === 'Enter' || code === 'Space') onTap()
      })
    }
    const placed: PlacedMarker = { marker, element }
    this.markers.set(key, placed)
    return placed
  }
}

/** A marker takes taps around its dot, where another one's dot may be. */
function tapNearest(event: MouseEvent): void {
  const { clientX, clientY, target } = event
  const distanceTo = (marker: Element) => {
    const { left, top, width, height } = marker.getBoundingClientRect()
    return Math.hypot(left + width / 2 - clientX, top + height / 2 - clientY)
  }
  const [nearest] = document
    .elementsFromPoint(clientX, clientY)
    .filter((element) => element.matches('.map-marker'))
    .sort((one, other) => distanceTo(one) - distanceTo(other))
  if (!nearest || nearest === target) return
  event.stopPropagation()
  nearest.dispatchEvent(new MouseEvent('click', event))
}

function splitClasses(look = ''): string[] {
  return look.split(' ').filter(Boolean)
}

function planSites({ site: current, sites, selectedSiteId }: MapContent, onSelect: (id: string) => void): MarkerPlan[] {
  return sites
    .filter(({ id, location }) => isOnEarth(location) && id !== current?.id)
    .map(({ id, name, address, location }) => ({
      key: `site-${id}`,
      point: location,
      look: id === selectedSiteId ? 'map-site map-site-selected' : 'map-site',
      popup: `<strong>${escapeHtml(name)}</strong>${address ? `<small>${escapeHtml(address)}</small>` : ''}`,
      popupOffset: 25,
      label: name,
      onTap: () => onSelect(id),
    }))
}

function planCheckpoints({ site, checkpoints }: MapContent): MarkerPlan[] {
  const listed = new Set(checkpoints.map(({ id }) => id))
  const all = [...checkpoints, ...(site?.checkpoints ?? []).filter(({ id }) => !listed.has(id))]
  return all.flatMap((checkpoint) => {
    const { id, name, type = 'QR', location } = checkpoint
    if (!isOnEarth(location)) return []
    const hasLapsed = isOverdue(checkpoint)
    return {
      key: `cp-${id}`,
      point: location,
      look: hasLapsed ? 'map-checkpoint map-checkpoint-overdue' : 'map-checkpoint',
      popup: `<strong>${escapeHtml(name)}</strong><small>${escapeHtml(type)} Checkpoint</small>`,
      popupOffset: 10,
      label: hasLapsed ? `${name}, overdue` : name,
    }
  })
}

function isOverdue({ lastScanned = 0, requiredCadenceMin = DEFAULT_CHECKPOINT_CADENCE_MIN }: Checkpoint): boolean {
  return readTime() - lastScanned > requiredCadenceMin * MINUTE_MS
}

function planIncidents({ logs }: MapContent): MarkerPlan[] {
  return logs.flatMap(({ id, type, content, location }) =>
    type === 'INCIDENT' && isOnEarth(location)
      ? {
          key: `incident-${id}`,
          point: location,
          look: 'map-incident',
          popup: `<strong>INCIDENT</strong><small>${escapeHtml(content)}</small>`,
          popupOffset: 15,
          label: `Incident: ${content}`,
        }
      : [],
  )
}
