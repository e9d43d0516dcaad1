import { useEffect, useEffectEvent, useState } from 'react'
import { createLogger, isLiveMode } from '../../../config/logger'
import { fetchShiftPath } from '../../../services/guardPathService'
import { generateShiftReport } from '../../../services/reports/shiftReportWriter'
import type { GeoPoint } from '../../../types/site'
import { buildLocalFallbackReport } from '../../../utils/reports/reportText'
import { wait } from '../../../utils/wait'
import type { ShiftDetailProps } from './ShiftDetail'

const logger = createLogger('ShiftDetailModal')
const MAX_ATTEMPTS = 3
const RETRY_DELAY_MS = 2000

/** While a shift is being closed: fetches its path and has its report written, side by side. */
export function useEndOfWatch(props: ShiftDetailProps) {
  const { isOpen, isEndShiftContext = false, shiftId } = props
  const isActive = isOpen && isEndShiftContext
  const [fetchedPings, setFetchedPings] = useState<GeoPoint[]>([])
  const [isLoadingPings, setIsLoadingPings] = useState(false)
  const [reportText, setReportText] = useState<string | null>(null)
  const isGenerating = isActive && Boolean(shiftId) && reportText === null
  const write = useEffectEvent((isWanted: () => boolean) => writeReport(props, isWanted))

  useEffect(() => {
    if (!isActive || !shiftId || !isLiveMode()) return
    let isCurrent = true
    setIsLoadingPings(true)
    fetchShiftPath(shiftId)
      .then((points) => {
        if (!isCurrent) return
        if (points.length > 0) setFetchedPings(points)
        else logger.warn('No location pings found for this shift')
      })
      .catch((error) => logger.error('Error fetching location pings:', error))
      .finally(() => isCurrent && setIsLoadingPings(false))
    return () => {
      isCurrent = false
      setIsLoadingPings(false)
    }
  }, [isActive, shiftId])

  useEffect(() => {
    if (!isGenerating) return
    let isCurrent = true
    // What changes meanwhile neither stops nor restarts it.
    void write(() => isCurrent).then((text) => isCurrent && setReportText(text))
    return () => {
      isCurrent = false
    }
  }, [isGenerating])

  return { fetchedPings, isLoadingPings, reportText, isGenerating }
}

export type EndOfWatch = ReturnType<typeof useEndOfWatch>

async function writeReport(shift: ShiftDetailProps, isWanted: () => boolean): Promise<string> {
  const { guard, logs = [], checkpoints = [], locationPings, shiftId = '', siteId = '', siteName } = shift
  const pings = locationPings?.length ? locationPings : (guard.path ?? [])
  for (let attempt = 1; attempt <= MAX_ATTEMPTS && isWanted(); attempt++) {
    try {
      return await generateShiftReport(logs, guard.name, guard.id, shiftId, siteId, checkpoints, pings)
    } catch (error) {
      logger.error(`Report generation attempt ${attempt} failed:`, error)
    }
    if (attempt < MAX_ATTEMPTS) await wait(RETRY_DELAY_MS)
  }
  if (isWanted()) logger.warn('Max report generation retries exceeded, using fallback report')
  const { shiftStartTime } = shift
  return buildLocalFallbackReport({
    guardName: guard.name,
    siteName,
    shiftStartTime,
    logs,
    checkpoints,
    pingCount: pings.length,
  })
}
