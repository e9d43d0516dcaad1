import type { MapPoint } from '../../types/maps'
import { downsamplePath } from '../../utils/locationSampling'
import { isOnEarth, setSource, toPoint } from './features'
import { GUARDS_HALO } from './guardDots'
import type { RendererMap } from './renderer'

const SOURCE = 'heatmap-source'
const LAYER = 'heatmap-layer'
const MAX_POINTS = 1800

/** Where officers have been most: the denser, the warmer. */
export function showHeatmap(map: RendererMap, points: MapPoint[] = [], isVisible: boolean): void {
  const features = downsamplePath(points.filter(isOnEarth), { maxPoints: MAX_POINTS }).map(({ lat, lng }) =>
    toPoint(lat, lng, { weight: 1 }),
  )
  setSource(map, SOURCE, features)
  if (!map.getLayer(LAYER)) addLayer(map)
  map.setLayoutProperty(LAYER, 'visibility', isVisible ? 'visible' : 'none')
}

/** Beneath the officers and their paths, which stay legible. */
function addLayer(map: RendererMap): void {
  map.addLayer(
    {
      id: LAYER,
      type: 'heatmap',
      source: SOURCE,
      maxzoom: 18,
      paint: {
        'heatmap-weight': ['interpolate', ['linear'], ['get', 'weight'], 0, 0, 10, 1],
        'heatmap-intensity': ['interpolate', ['linear'], ['zoom'], 0, 1, 18, 3],
        'heatmap-color': [
          'interpolate',
          ['linear'],
          ['heatmap-density'],
          ...[0, 'rgba(0, 0, 0, 0)', 0.1, 'rgba(0, 128, 255, 0.4)', 0.3, 'rgba(0, 255, 128, 0.5)'],
          ...[0.5, 'rgba(255, 255, 0, 0.6)', 0.7, 'rgba(255, 165, 0, 0.7)', 1, 'rgba(255, 0, 0, 0.8)'],
        ],
        'heatmap-radius': ['interpolate', ['linear'], ['zoom'], 0, 2, 14, 20, 18, 30],
        'heatmap-opacity': ['interpolate', ['linear'], ['zoom'], 14, 1, 18, 0.6],
      },
    },
    GUARDS_HALO,
  )
}
