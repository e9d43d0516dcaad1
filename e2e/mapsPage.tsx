// The maps by themselves, for the browser tests and for a look: ?view=live shows a night at the docks.
import '../src/index.css'
import { createRoot } from 'react-dom/client'
import { MapboxMap } from '../src/components/maps/MapboxMap'
import { ThemeProvider } from '../src/providers/ThemeProvider'
import type { MapGuard } from '../src/types/maps'
import type { GeoPoint, Site } from '../src/types/site'

const parameters = new URLSearchParams(window.location.search)
const guardCount = Number(parameters.get('guards') ?? 2)
const pointCount = Number(parameters.get('points') ?? 60)
const now = Date.now()

const place = (lat: number, lng: number, timestamp = now): GeoPoint => ({ lat, lng, timestamp })
const site: Site = {
  id: 'dock',
  name: 'Bayline <b>Distribution</b> Center',
  clientName: 'Bayline',
  address: '1600 Maritime St, Oakland, CA 94607',
  location: place(37.806, -122.305),
  checkpoints: [
    { id: 'gate', name: 'North Gate', location: place(37.8075, -122.3065), lastScanned: now - 60_000 },
    {
      id: 'fuel',
      name: 'Fuel Station',
      location: place(37.8052, -122.3028),
      type: 'NFC',
      lastScanned: now - 7_200_000,
    },
  ],
  contactName: '',
  contactPhone: '',
  instructions: '',
  patrolScanRequired: true,
  geofenceRadius: 150,
}
const otherSite = { ...site, id: 'yard', name: 'Rail Yard', location: place(37.8031, -122.3095), checkpoints: [] }

/** A walk in a widening loop around the site. */
const walk = (index: number) =>
  Array.from({ length: pointCount }, (_, step) => {
    const angle = (step / pointCount) * Math.PI * 1.7 + index
    const radius = 0.0009 + index * 0.00004 + step * 0.00001
    return place(
      37.806 + Math.sin(angle) * radius,
      -122.305 + Math.cos(angle) * radius * 1.3,
      now - (pointCount - step) * 30_000,
    )
  })
const guards: MapGuard[] = Array.from({ length: guardCount }, (_, index) => {
  const path = walk(index)
  return {
    id: `guard-${index}`,
    name: index === 0 ? 'Elena Torres' : index === 1 ? 'Marcus Reed' : `Officer ${index}`,
    status: 'ON_PATROL',
    currentLocation: path.at(-1),
    batteryLevel: 80,
    assignedRoute: '',
    path,
  }
})

Object.assign(window, { mapEvents: [] as unknown[] })
const note = (name: string) => (value?: unknown) =>
  (window as unknown as { mapEvents: unknown[] }).mapEvents.push([name, value])

createRoot(document.getElementById('root') as HTMLElement).render(
  <ThemeProvider>
    <div className="h-dvh w-dvw">
      <MapboxMap
        site={site}
        sites={[site, otherSite]}
        guards={guards}
        logs={[
          {
            id: 'incident',
            timestamp: now,
            type: 'INCIDENT',
            content: '[SECURITY] White pickup at the cold storage gate',
            location: place(37.8066, -122.3037),
          },
        ]}
        comparisonMode={parameters.has('comparison')}
        heatmapData={guards.flatMap(({ path = [] }) => path)}
        showHeatmap={parameters.has('heatmap')}
        showUserLocation={parameters.has('location')}
        onMapReady={note('ready')}
        onMapError={note('error')}
        onGPSChange={note('gps')}
        onLocationUpdate={note('fix')}
        onGuardSelect={note('guard')}
        onSiteSelect={note('site')}
      />
    </div>
  </ThemeProvider>,
)
