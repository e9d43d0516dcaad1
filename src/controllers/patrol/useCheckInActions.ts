import { useState } from 'react'
import { MINUTE_MS } from '../../config/constants'
import { createLogger } from '../../config/logger'
import { updateGuardStatus } from '../../services/guardStatusService'
import { IncidentSeverity, LogEntryType } from '../../types/log'
import type { PendingCheckInLocation } from '../../types/patrolEntry'
import { ShiftEventType } from '../../types/shift'
import type { GeoPoint } from '../../types/site'
import { readTime } from '../../utils/clock'
import { formatDistance } from '../../utils/distance'
import { useRenewal } from '../useRenewal'
import { alertOffSite } from './alertOffSite'
import { describePlace } from './describePlace'
import type { PatrolWork } from './patrolWork'
import { createEntry, useEntryRecorder } from './useEntryRecorder'

const logger = createLogger('GuardView')

const MAX_PLACE_AGE_MS = 10 * MINUTE_MS

export function useCheckInActions(work: PatrolWork) {
  const { user, site, sheets, batteryLevel } = work
  const { patrol, record, tell } = useEntryRecorder(work)
  const [isLocating, setIsLocating] = useState(false)

  /** Resolves to why there is no position. */
  async function locate(): Promise<string | undefined> {
    const result = await work.performManualCheckIn()
    if (!result.success) return result.error || 'Unknown error'
    const { success: _, location, ...place } = result
    sheets.setPendingCheckInLocation({ ...location, ...place })
  }
  useRenewal(locate, sheets.showCheckInModal)

  /** Takes a fresh position and opens the check-in with it. */
  async function handleLocationCheckIn(): Promise<void> {
    setIsLocating(true)
    try {
      const failure = await locate()
      if (failure) tell(`❌ Check-In Failed: ${failure}`, { severity: IncidentSeverity.LOW })
      else sheets.setShowCheckInModal(true)
    } catch (error) {
      logger.error('Failed to check in:', error)
      tell('❌ Check-In Error: Please try again.', { severity: IncidentSeverity.LOW })
    } finally {
      setIsLocating(false)
    }
  }

  /** Rejects, after the officer was told, when the check-in could be kept nowhere; its sheet then stays open. */
  async function handleCheckInSubmit(
    givenNotes: string,
    lastFix: GeoPoint & Partial<PendingCheckInLocation>,
  ): Promise<void> {
    const notes = givenNotes.trim()
    const now = readTime()
    // Some phones date a fix to 1970 or to the future.
    const isPlausible = lastFix.timestamp >= work.shiftStartTime && lastFix.timestamp <= now
    // Whoever was called away completes the sheet later. Nobody waits for a new position: in a basement there is none.
    const age = isPlausible ? now - lastFix.timestamp : 0
    const fix = age > MAX_PLACE_AGE_MS ? null : lastFix
    const location = fix && { lat: fix.lat, lng: fix.lng, timestamp: fix.timestamp, accuracy: fix.accuracy }
    const { distanceToSite, accuracyWarning = false } = { ...(fix && sheets.pendingCheckInLocation), ...fix }
    const place = describePlace(location, site)
    const entry = {
      ...createEntry(
        LogEntryType.SYSTEM,
        notes ? `Manual Location Check-In\nNotes: ${notes}` : 'Manual Location Check-In',
        isPlausible && age <= MINUTE_MS ? lastFix.timestamp : undefined,
      ),
      location: location ?? undefined,
      metadata: {
        isManualCheckIn: true,
        distanceToSite,
        ...place,
        lat: fix?.lat,
        lng: fix?.lng,
        accuracyWarning,
        notes,
      },
    }
    void updateGuardStatus(user.id, location, batteryLevel)
    await record(entry, {
      type: ShiftEventType.CHECK_IN,
      content: `${user.name} checked in at ${site.name}`,
      metadata: { distanceToSite, ...place, notes, guardName: user.name },
    })
    alertOffSite('CHECK_IN', work, patrol, location, { notes, source: 'manual_check_in' })
    sheets.setShowCheckInModal(false)
    sheets.setPendingCheckInLocation(null)
    const distance = place.offSiteWarning ? `${formatDistance(Number(place.siteDistanceMeters))} away` : undefined
    sheets.confirmRecorded('Location Status Updated', location ? distance : 'no position')
  }

  return { handleLocationCheckIn, handleCheckInSubmit, isLocating }
}
