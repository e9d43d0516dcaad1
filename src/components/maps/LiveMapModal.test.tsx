import { act, cleanup, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { ThemeProvider } from '../../providers/ThemeProvider'
import type { MapContent } from '../../types/maps'
import type { Site } from '../../types/site'
import { LiveMapModal } from './LiveMapModal'
import type { Renderer } from './loadRenderer'
import type { MapHostListener } from './mapHost'
import { MapMarkers } from './mapMarkers'
import type { RendererMap } from './renderer'

const HOUR_MS = 3_600_000

const map = vi.hoisted(() => ({
  flyTo: vi.fn(),
  listener: undefined as MapHostListener | undefined,
  content: undefined as MapContent | undefined,
}))
vi.mock('./mapHost', () => ({
  MapHost: class {
    constructor(_container: HTMLElement, _options: object, listener: MapHostListener) {
      map.listener = listener
    }
    flyTo = map.flyTo
    show = (content: MapContent) => {
      map.content = content
    }
    setStyle() {}
    grade() {}
    retryGps() {}
    end() {}
  },
}))

/** As the renderer's: it puts the element onto the page. */
class Marker {
  constructor(private readonly options: { element: HTMLElement }) {}
  setLngLat = () => this
  setPopup = () => this
  getPopup = () => null
  addTo = () => {
    this.options.element.role = 'button'
    document.body.append(this.options.element)
    return this
  }
}
const renderer = { Marker, Popup: class {} } as unknown as Renderer
const rendererMap = { getCanvasContainer: () => document.body } as unknown as RendererMap

const now = Date.now()
const location = { lat: 37.8, lng: -122.3, timestamp: now }
const gate = { id: 'gate', name: 'Gate', location, requiredCadenceMin: 60, lastScanned: now - 14 * HOUR_MS }
const site = { id: 'dock', name: 'Dock', address: '', location, checkpoints: [gate] } as unknown as Site

beforeEach(() => {
  map.flyTo.mockClear()
  render(
    <ThemeProvider>
      <LiveMapModal
        isOpen
        onClose={() => {}}
        guards={[]}
        checkpoints={site.checkpoints}
        logs={[]}
        site={site}
        shiftStartTime={now - HOUR_MS / 2}
      />
    </ThemeProvider>,
  )
})
afterEach(() => {
  cleanup()
  document.body.replaceChildren()
})

it('stays where the officer has moved it, however often the phone tells its place', () => {
  const tell = (metresNorth: number) =>
    act(() => {
      const fix = { lat: 37.8 + metresNorth / 111_195, lng: -122.3, accuracy: 5, timestamp: Date.now() }
      map.listener?.onChange({ status: 'locked', location: fix, accuracy: 5, error: null })
      map.listener?.onFix(fix, metresNorth === 1)
    })
  act(() => map.listener?.onReady())
  tell(1)
  map.flyTo.mockClear()
  tell(3)
  tell(5)
  expect(map.flyTo).not.toHaveBeenCalled()
})

it('calls no checkpoint overdue whose first round of the watch is still to come', () => {
  if (map.content) new MapMarkers(renderer, rendererMap, () => {}).show(map.content)
  expect(screen.getByRole('button', { name: /^Gate/ }).getAttribute('aria-label')).toBe('Gate')
})
