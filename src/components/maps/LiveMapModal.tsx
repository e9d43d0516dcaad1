import { CircleCheck, CircleX, LoaderCircle, Radar, Satellite } from 'lucide-react'
import { useMemo } from 'react'
import type { GpsSignalState } from '../../types/gps'
import type { LogEntry } from '../../types/log'
import type { MapGuard, MapPoint } from '../../types/maps'
import type { Checkpoint, Site } from '../../types/site'
import { classNames } from '../../utils/classNames'
import { FullScreenPanel } from '../ui/Dialog'
import { ConnectionStatusBadge } from './ConnectionStatusBadge'
import { MapboxMap } from './MapboxMap'
import { useLiveMap } from './useLiveMap'

export interface LiveMapModalProps {
  isOpen: boolean
  onClose: () => void
  guards: MapGuard[]
  checkpoints: Checkpoint[]
  /** The officer's last known position. */
  center?: MapPoint | null
  selectedGuardId?: string | null
  onGuardSelect?: (guardId: string) => void
  logs: LogEntry[]
  site?: Site | null
  /** No round of the watch is due before. */
  shiftStartTime?: number
}

/** The patrol on the whole screen: the site's checkpoints, the officers on duty, incidents, and the officer's own place. */
export function LiveMapModal(props: LiveMapModalProps) {
  const { isOpen, onClose, guards, checkpoints, selectedGuardId, onGuardSelect, logs, site, shiftStartTime = 0 } = props
  const watched = useMemo(
    () =>
      checkpoints.map((checkpoint) => {
        const { lastScanned = 0, knownSince = 0 } = checkpoint
        return { ...checkpoint, lastScanned: Math.max(lastScanned, knownSince, shiftStartTime) }
      }),
    [checkpoints, shiftStartTime],
  )
  const { gpsStatus, center, mapState, receiveStatus, receiveLocation, setMapState } = useLiveMap(props)
  const isSearching = isAcquiring(gpsStatus) && !center

  return (
    <FullScreenPanel
      isOpen={isOpen}
      onClose={onClose}
      closeLabel="Exit Map"
      title="Tactical Positioning"
      icon={<Radar className="mt-0.5 size-5 shrink-0 animate-pulse text-primary" />}
      description={
        <span className="flex flex-wrap items-center gap-x-3">
          {site && <span>Site: {site.name}</span>}
          <SignalLabel status={gpsStatus} />
        </span>
      }
      isFlush
      className="after:pointer-events-none after:absolute after:inset-0 after:border after:border-primary/40"
    >
      <div className="relative size-full">
        <MapboxMap
          site={site}
          guards={guards}
          checkpoints={watched}
          logs={logs}
          selectedGuardId={selectedGuardId}
          onGuardSelect={onGuardSelect}
          center={center}
          prewarmWorker
          maxTileCacheSize={96}
          onGPSChange={receiveStatus}
          onLocationUpdate={receiveLocation}
          onMapReady={() => setMapState('ready')}
          onMapError={() => setMapState('failed')}
        />
        {/* Beside the map's own button for the person's position. */}
        <ConnectionStatusBadge className="absolute top-5 right-16" />
        {site && checkpoints.length > 0 && <CheckpointCount count={checkpoints.length} />}
        {mapState === 'loading' && (
          <Overlay title="Initializing Map..." className="bg-background">
            Loading tactical view
          </Overlay>
        )}
        {mapState === 'ready' && isSearching && (
          <Overlay icon={Satellite} title="Establishing Uplink" className="pointer-events-none bg-background/70">
            Scanning Satellite Array...
          </Overlay>
        )}
      </div>
    </FullScreenPanel>
  )
}

function isAcquiring(status: GpsSignalState): boolean {
  return status === 'acquiring' || status === 'initializing'
}

function SignalLabel({ status }: { status: GpsSignalState }) {
  const [text, LabelIcon, look] = isAcquiring(status)
    ? (['ACQUIRING POS...', LoaderCircle, 'text-warning'] as const)
    : status === 'locked' || status === 'weak_signal'
      ? (['SIGNAL LOCKED', CircleCheck, 'text-success'] as const)
      : (['SIGNAL LOST', CircleX, 'text-destructive'] as const)
  return (
    <span className={classNames('inline-flex items-center gap-1.5 text-label', look)}>
      <LabelIcon className={classNames('size-3.5', isAcquiring(status) && 'animate-spin')} />
      {text}
    </span>
  )
}

function CheckpointCount({ count }: { count: number }) {
  return (
    <dl className="absolute right-3 bottom-9 rounded-xl border bg-card px-4 py-2 text-right shadow-raised">
      <dt className="text-label text-muted-foreground uppercase">Checkpoints</dt>
      <dd className="font-mono text-xl font-semibold">{count}</dd>
    </dl>
  )
}

interface OverlayProps {
  icon?: typeof LoaderCircle
  title: string
  children: string
  className: string
}

function Overlay({ icon: OverlayIcon, title, children, className }: OverlayProps) {
  return (
    <div
      role="status"
      className={classNames('absolute inset-0 flex flex-col items-center justify-center text-center', className)}
    >
      {OverlayIcon ? (
        <OverlayIcon className="size-8 animate-pulse text-primary" />
      ) : (
        <LoaderCircle className="size-8 animate-spin text-primary" />
      )}
      <p className="mt-3 font-semibold">{title}</p>
      <p className="text-sm text-muted-foreground">{children}</p>
    </div>
  )
}
