import type { FeatureCollection, GeoJsonProperties, Feature as JsonFeature, LineString, Point } from 'geojson'
import type { MapPoint } from '../../types/maps'
import type { GeoJSONSource, RendererMap } from './renderer'

export type Feature = JsonFeature<Point | LineString>

/** The renderer throws at impossible points, and would take the whole screen with it; 0, 0 stands for no place. */
export function isOnEarth(point: Partial<MapPoint> | null | undefined): point is MapPoint {
  const { lat = Number.NaN, lng = Number.NaN } = point ?? {}
  return Number.isFinite(lat) && Number.isFinite(lng) && Math.abs(lat) <= 90 && (lat !== 0 || lng !== 0)
}

function toCollection(features: Feature[]): FeatureCollection {
  return { type: 'FeatureCollection', features }
}

export function toPoint(lat: number, lng: number, properties: GeoJsonProperties = {}): Feature {
  return { type: 'Feature', properties, geometry: { type: 'Point', coordinates: [lng, lat] } }
}

export function toLine(path: { lat: number; lng: number }[], properties: GeoJsonProperties): Feature {
  return {
    type: 'Feature',
    properties,
    geometry: { type: 'LineString', coordinates: path.map(({ lat, lng }) => [lng, lat]) },
  }
}

/** Replaces the source's data, or adds the source. */
export function setSource(map: RendererMap, id: string, features: Feature[], options: { lineMetrics?: boolean } = {}) {
  const source = map.getSource<GeoJSONSource>(id)
  if (source) source.setData(toCollection(features))
  else map.addSource(id, { type: 'geojson', data: toCollection(features), ...options })
}

export function removeAll(map: RendererMap, ids: { layers: string[]; sources: string[] }): void {
  for (const id of ids.layers) if (map.getLayer(id)) map.removeLayer(id)
  for (const id of ids.sources) if (map.getSource(id)) map.removeSource(id)
}
