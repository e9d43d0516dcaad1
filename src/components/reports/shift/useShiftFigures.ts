import { useContext, useEffect, useMemo, useState } from 'react'
import { HOUR_MS, MINUTE_MS } from '../../../config/constants'
import { useLoad } from '../../../controllers/useLoad'
import { isValidLocation } from '../../../services/geocodingService'
import { resolveMediaFromLogs } from '../../../services/media/mediaResolver'
import type { LogEntry } from '../../../types/log'
import type { ReportMediaItem } from '../../../types/reportMedia'
import type { Checkpoint, GeoPoint } from '../../../types/site'
import { readTime } from '../../../utils/clock'
import { computeShiftFigures } from '../../../utils/reports/endOfShift'
import { ReportTimeZone } from '../../ui/reportTimeZone'
import type { ShiftDetailProps } from './ShiftDetail'

/** Signed addresses are valid for an hour. */
const MEDIA_RENEWAL_MS = 55 * MINUTE_MS

const NO_LOGS: LogEntry[] = []
const NO_CHECKPOINTS: Checkpoint[] = []
const NO_PINGS: GeoPoint[] = []
const NO_MEDIA: ReportMediaItem[] = []

/** Everything that the dialog says of the shift, from its entries and positions. */
export function useShiftFigures(props: ShiftDetailProps, fetchedPings: GeoPoint[]) {
  const { guard, logs = NO_LOGS, checkpoints = NO_CHECKPOINTS, isOpen, shiftStartTime, siteLocation } = props
  const { shiftEndTime, durationHours, geofenceRadius, siteAddress, colleagueIncidentCount } = props
  const timeZone = useContext(ReportTimeZone)
  const [openedAt] = useState(readTime)
  const pings = [fetchedPings, props.locationPings, guard.path].find((points) => points?.length) ?? NO_PINGS
  const media = useShiftMedia(logs, isOpen)

  const start = shiftStartTime ?? logs[0]?.timestamp ?? openedAt
  const storedEnd = shiftEndTime ?? (durationHours ? start + durationHours * HOUR_MS : undefined)
  const knownEnd = storedEnd ?? logs.at(-1)?.timestamp
  const end = props.isEndShiftContext ? openedAt : (knownEnd ?? openedAt)

  const measured = useMemo(() => {
    const shift = { logs, pings, checkpoints, media, shiftStartTime: start, siteLocation, geofenceRadius }
    return computeShiftFigures({ ...shift, colleagueIncidentCount }, end)
  }, [logs, pings, checkpoints, media, start, siteLocation, geofenceRadius, colleagueIncidentCount, end])
  // What the report has once told holds.
  const figures = {
    ...measured,
    verification: props.vcBreakdown ?? measured.verification,
    complianceScore:
      props.complianceScore === undefined ? measured.complianceScore : (props.complianceScore ?? undefined),
  }
  const focusPoint = useMemo(
    () => findFocusPoint(siteLocation, siteAddress, pings, guard),
    [siteLocation, siteAddress, pings, guard],
  )
  return {
    logs,
    checkpoints,
    pings,
    media,
    start,
    end,
    /** Unknown for a shift of which nothing is recorded. */
    knownEnd,
    hours: durationHours?.toFixed(1) ?? figures.hours,
    figures,
    structuredData: measured.facts,
    focusPoint,
    timeZone,
  }
}

export type ShiftFacts = ReturnType<typeof useShiftFigures>

function useShiftMedia(logs: LogEntry[], isOpen: boolean): ReportMediaItem[] {
  const resolved = useLoad(async () => (isOpen ? resolveMediaFromLogs(logs) : NO_MEDIA), [logs, isOpen])
  const { reload } = resolved
  useEffect(() => {
    if (!isOpen) return
    const timer = setInterval(() => void reload(), MEDIA_RENEWAL_MS)
    return () => clearInterval(timer)
  }, [isOpen, reload])
  return resolved.data ?? NO_MEDIA
}

type Place = Pick<GeoPoint, 'lat' | 'lng'>

/** What the map looks at: the site, else the middle of the patrol, else the officer. */
function findFocusPoint(
  siteLocation: Place | undefined,
  siteAddress: string | undefined,
  pings: GeoPoint[],
  { currentLocation, path = [] }: ShiftDetailProps['guard'],
): Place | null {
  if (siteLocation && isValidLocation(siteLocation, siteAddress)) return siteLocation
  const known = pings.filter((ping) => isValidLocation(ping))
  const mean = (pick: (ping: GeoPoint) => number) => known.reduce((sum, ping) => sum + pick(ping), 0) / known.length
  const middle = { lat: mean(({ lat }) => lat), lng: mean(({ lng }) => lng) }
  return [middle, currentLocation, ...path].find((point) => isValidLocation(point)) ?? null
}
