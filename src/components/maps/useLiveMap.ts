import { useState } from 'react'
import { isValidLocation } from '../../services/geocodingService'
import type { GpsFix, GpsSignalState, GpsStatusUpdate } from '../../types/gps'
import type { MapPoint } from '../../types/maps'
import type { Checkpoint, Site } from '../../types/site'

interface LiveMapInput {
  isOpen: boolean
  center?: MapPoint | null
  site?: Site | null
  checkpoints: Checkpoint[]
}

interface LiveMapState {
  gpsStatus: GpsSignalState
  /** Where the officer was first seen. With each later fix, the map would fly back from where the officer has moved it. */
  position: MapPoint | null
  mapState: 'loading' | 'ready' | 'failed'
}

/** Each opening starts afresh from the officer's last known position. */
export function useLiveMap({ isOpen, center = null, site, checkpoints }: LiveMapInput) {
  const [state, setState] = useState(() => start(center))
  const [wasOpen, setWasOpen] = useState(isOpen)
  if (isOpen !== wasOpen) {
    setWasOpen(isOpen)
    if (isOpen) setState(start(center))
  }
  const { gpsStatus, position, mapState } = state

  return {
    gpsStatus,
    mapState,
    center: chooseCenter(position, site, checkpoints),
    receiveStatus: ({ status, location }: GpsStatusUpdate) =>
      setState((known) => ({ ...known, gpsStatus: status, position: known.position ?? location })),
    receiveLocation: (location: GpsFix) => setState((known) => ({ ...known, position: known.position ?? location })),
    setMapState: (newest: LiveMapState['mapState']) => setState((known) => ({ ...known, mapState: newest })),
  }
}

function start(position: MapPoint | null): LiveMapState {
  return { gpsStatus: 'initializing', position, mapState: 'loading' }
}

export function chooseCenter(
  position: MapPoint | null,
  site: Site | null | undefined,
  checkpoints: Checkpoint[],
): MapPoint | null {
  if (position && isValidLocation(position)) return position
  if (site && isValidLocation(site.location, site.address)) return site.location
  const first = checkpoints[0]?.location
  return first && isValidLocation(first) ? first : null
}
