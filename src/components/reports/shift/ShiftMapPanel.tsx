import { MapPinOff } from 'lucide-react'
import { useMemo, useState } from 'react'
import type { GeoPoint } from '../../../types/site'
import { PathPreviewMap } from '../../maps/PathPreviewMap'
import { Button } from '../../ui/Button'
import { EmptyState } from '../../ui/EmptyState'
import { LoadingState } from '../../ui/LoadingState'
import { PathPlaybackControls } from './PathPlaybackControls'
import type { ShiftDetailProps } from './ShiftDetail'
import type { ShiftFacts } from './useShiftFigures'

interface ShiftMapPanelProps extends Pick<ShiftDetailProps, 'guard' | 'siteLocation'> {
  facts: ShiftFacts
  isLoading: boolean
  onTogglePings: () => void
}

/** The path on the map, which can be played back. Only this panel is drawn again at each step. */
export function ShiftMapPanel({ guard, siteLocation, facts, isLoading, onTogglePings }: ShiftMapPanelProps) {
  const { pings, focusPoint, checkpoints } = facts
  const [point, setPoint] = useState<GeoPoint | null>(null)
  const [isPlaying, setIsPlaying] = useState(false)
  const shownPoint = isPlaying ? point : null
  const guards = useMemo(
    () => [{ ...guard, path: pings, currentLocation: shownPoint ?? pings.at(-1) ?? guard.currentLocation }],
    [guard, pings, shownPoint],
  )
  const site = useMemo(() => siteLocation && { location: siteLocation }, [siteLocation])

  return (
    <section aria-label="Patrol path" className="relative overflow-hidden rounded-2xl border bg-card">
      {focusPoint ? (
        <PathPreviewMap
          site={site}
          checkpoints={checkpoints}
          guards={guards}
          highlightLocation={shownPoint ?? focusPoint}
          className="h-72! sm:h-96!"
        />
      ) : (
        <EmptyState
          icon={MapPinOff}
          title="No Location Data"
          description="GPS tracking was not available for this shift"
        />
      )}
      {pings.length > 0 && (
        <Button size="sm" onClick={onTogglePings} className="absolute! top-3 right-3 enlarged:top-10 bg-raised!">
          {pings.length} pings
        </Button>
      )}
      {pings.length > 1 && (
        <PathPlaybackControls
          pathPoints={pings}
          onPositionChange={(_, position) => setPoint(position)}
          onPlayStateChange={setIsPlaying}
          className="border-t"
        />
      )}
      {isLoading && <LoadingState label="Loading GPS data..." className="absolute inset-0 min-h-0! bg-background/80" />}
    </section>
  )
}
