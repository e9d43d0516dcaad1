import 'mapbox-gl/dist/mapbox-gl.css'
import workerUrl from 'mapbox-gl/dist/esm/worker.js?worker&url'
import { setAccessToken, setWorkerUrl } from 'mapbox-gl/esm'
import { MAP_ACCESS_TOKEN } from '../../config/mapboxConfig'

// The worker comes from the app itself, never from elsewhere, and always in the renderer's own version.
setWorkerUrl(workerUrl)
setAccessToken(MAP_ACCESS_TOKEN)

export {
  AttributionControl,
  clearPrewarmedResources,
  type GeoJSONSource,
  GeolocateControl,
  type LngLatLike,
  Map as RendererMap,
  Marker,
  Popup,
  prewarm,
} from 'mapbox-gl/esm'
