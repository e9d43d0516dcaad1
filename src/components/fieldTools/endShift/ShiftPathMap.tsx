import { isValidLocation } from '../../../services/geocodingService'
import type { MapPoint } from '../../../types/maps'
import type { GeoPoint } from '../../../types/site'
import { classNames } from '../../../utils/classNames'
import { isOnEarth } from '../../maps/features'
import { MapboxMap } from '../../maps/MapboxMap'
import type { OpenEndShiftSheetProps } from './useEndShift'

/** The shift as it was walked, to be checked before it ends. */
export function ShiftPathMap({ shift, pings }: { shift: OpenEndShiftSheetProps; pings: GeoPoint[] }) {
  const { guard, checkpoints, logs } = shift
  const path = pings.filter(isOnEarth)
  return (
    <div className="relative aspect-4/3 min-h-70 w-full overflow-hidden rounded-2xl border sm:aspect-video">
      <MapboxMap
        guards={[
          {
            ...guard,
            path: path.length > 0 ? path : (guard.path ?? []),
            currentLocation: path.at(-1) ?? guard.currentLocation,
          },
        ]}
        checkpoints={checkpoints}
        logs={logs}
        center={findCentre(path, shift)}
        maxTileCacheSize={48}
        fadeDuration={0}
        interactive
        showUserLocation={false}
        showControls
      />
      <span className="absolute top-3 right-3 flex items-center gap-2 rounded-full border bg-card px-3 py-1 text-xs font-semibold shadow-raised">
        <span className={classNames('size-2 rounded-full', path.length > 0 ? 'bg-success' : 'bg-destructive')} />
        {path.length} points
      </span>
    </div>
  )
}

function findCentre(path: GeoPoint[], { guard, siteLocation, siteAddress }: OpenEndShiftSheetProps): MapPoint | null {
  if (path.length > 0) {
    const mean = (key: 'lat' | 'lng') => path.reduce((sum, point) => sum + point[key], 0) / path.length
    return { lat: mean('lat'), lng: mean('lng') }
  }
  if (guard.currentLocation && isValidLocation(guard.currentLocation)) return guard.currentLocation
  return siteLocation && isValidLocation(siteLocation, siteAddress) ? siteLocation : null
}
