import './mapboxMap.css'
import { MapPinOff, Minus, Plus, RotateCw } from 'lucide-react'
import { useMemo } from 'react'
import { GPS_ACCURACY_THRESHOLDS, type MapStyleKey } from '../../config/mapboxConfig'
import type { LogEntry } from '../../types/log'
import type { MapCallbacks, MapContent, MapGuard, MapPoint } from '../../types/maps'
import type { Checkpoint, ListedSite } from '../../types/site'
import { classNames } from '../../utils/classNames'
import { Button, IconButton } from '../ui/Button'
import { LoadingState } from '../ui/LoadingState'
import { StateFrame } from '../ui/StateFrame'
import { useMapHost } from './useMapHost'

export interface MapboxMapProps extends Partial<MapContent>, MapCallbacks {
  center?: MapPoint | null
  showUserLocation?: boolean
  trackUserLocation?: boolean
  mapStyle?: MapStyleKey
  showControls?: boolean
  className?: string
  /** Metres: a worse fix counts as a weak signal. */
  minAccuracy?: number
  isIndoorSite?: boolean
  interactive?: boolean
  prewarmWorker?: boolean
  maxTileCacheSize?: number
  fadeDuration?: number
}

const NO_SITES: ListedSite[] = []
const NO_GUARDS: MapGuard[] = []
const NO_CHECKPOINTS: Checkpoint[] = []
const NO_LOGS: LogEntry[] = []
const TAP_MS = 5

/** The interactive map that every live view embeds. It fills its parent. */
export function MapboxMap({
  site,
  sites = NO_SITES,
  guards = NO_GUARDS,
  checkpoints = NO_CHECKPOINTS,
  logs = NO_LOGS,
  selectedGuardId,
  selectedSiteId,
  comparisonMode = false,
  heatmapData,
  showHeatmap = false,
  center,
  showUserLocation = true,
  trackUserLocation = true,
  mapStyle,
  showControls = true,
  className,
  minAccuracy = GPS_ACCURACY_THRESHOLDS.poor,
  isIndoorSite = false,
  interactive = true,
  prewarmWorker = false,
  maxTileCacheSize,
  fadeDuration,
  ...callbacks
}: MapboxMapProps) {
  const content = useMemo(
    () => ({
      site,
      sites,
      guards,
      checkpoints,
      logs,
      selectedGuardId,
      selectedSiteId,
      comparisonMode,
      heatmapData,
      showHeatmap,
    }),
    [site, sites, guards, checkpoints, logs, selectedGuardId, selectedSiteId, comparisonMode, heatmapData, showHeatmap],
  )
  const location = showUserLocation ? { trackUserLocation, minAccuracy, isIndoorSite } : null
  const map = useMapHost({
    options: { interactive, prewarmWorker, maxTileCacheSize, fadeDuration, location },
    mapStyle,
    center,
    content,
    callbacks,
  })

  return (
    <div className={classNames('relative size-full overflow-hidden bg-muted', className)}>
      {/* The renderer sets the position of its container, so the size comes from a frame around it, which also keeps
          the renderer's layers below ours. */}
      <div className="absolute inset-0 isolate" hidden={map.mapError !== null}>
        <div key={map.retryCount} ref={map.container} className="size-full" />
      </div>
      {map.mapError !== null && <FailedMap message={map.mapError} retryCount={map.retryCount} onRetry={map.retry} />}
      {map.mapError === null && !map.isMapReady && (
        <LoadingState label="Loading map..." className="absolute inset-0 min-h-0! bg-background/80" />
      )}
      {map.mapError === null && map.isMapReady && showControls && <MapControls onZoom={map.zoom} />}
    </div>
  )
}

function FailedMap({ message, retryCount, onRetry }: { message: string; retryCount: number; onRetry: () => void }) {
  return (
    <div className="absolute inset-0 [container-type:size]">
      <p className="hidden h-full items-center justify-center gap-2 px-4 text-sm text-muted-foreground [@container(height<6rem)]:flex">
        <MapPinOff className="size-4 shrink-0" />
        {message}
      </p>
      <StateFrame
        role="alert"
        tone="destructive"
        icon={MapPinOff}
        title="Failed to load map"
        description={message}
        className="h-full min-h-0! justify-center-safe overflow-y-auto [@container(height<6rem)]:hidden"
      >
        <div className="mt-5 flex flex-wrap justify-center gap-2">
          <Button icon={RotateCw} onClick={onRetry}>
            Retry
          </Button>
          {retryCount >= 2 && <Button onClick={() => window.location.reload()}>Reload Page</Button>}
        </div>
      </StateFrame>
    </div>
  )
}

function MapControls({ onZoom }: { onZoom: (direction: 'in' | 'out') => void }) {
  const press = (direction: 'in' | 'out') => {
    navigator.vibrate?.(TAP_MS)
    onZoom(direction)
  }
  return (
    // On a low map they would lie over its other buttons: there fingers or the wheel do it.
    <div className="pointer-events-none absolute inset-0 [container-type:size]">
      <div className="pointer-events-auto absolute top-1/2 right-3 flex -translate-y-1/2 flex-col gap-2 [@container(height<16rem)]:hidden">
        <IconButton
          icon={Plus}
          label="Zoom in"
          onClick={() => press('in')}
          className="border border-border-strong bg-card shadow-raised"
        />
        <IconButton
          icon={Minus}
          label="Zoom out"
          onClick={() => press('out')}
          className="border border-border-strong bg-card shadow-raised"
        />
      </div>
    </div>
  )
}
