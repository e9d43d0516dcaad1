import { useState } from 'react'
import { MINUTE_MS } from '../../config/constants'
import { createLogger } from '../../config/logger'
import { updateGuardStatus } from '../../services/guardStatusService'
import { IncidentSeverity, LogEntryType } from '../../types/log'
import type { PendingCheckInLocation } from '../../types/patrolEntry'
import { ShiftEventType } from '../../types/shift'
import type { GeoPoint } from '../../types/site'
import { readTime } from '../../utils/clock'
import { alertOffSite } from './alertOffSite'
import { describePlace } from './describePlace'
import type { PatrolWork } from './patrolWork'
import { createEntry, useEntryRecorder } from './useEntryRecorder'

const logger = createLogger('GuardView')

export function useCheckInActions(work: PatrolWork) {
  const { user, site, sheets, batteryLevel } = work
  const { patrol, record, tell } = useEntryRecorder(work)
  const [isLocating, setIsLocating] = useState(false)

  /** Takes a fresh position and opens the check-in with it. */
  async function handleLocationCheckIn(): Promise<void> {
    setIsLocating(true)
    try {
      const result = await work.performManualCheckIn()
      if (!result.success) {
        tell(`❌ Check-In Failed: ${result.error || 'Unknown error'}`, { severity: IncidentSeverity.LOW })
        return
      }
      const { location, distanceToSite, accuracyWarning, offSiteWarning, siteRadiusMeters } = result
      sheets.setPendingCheckInLocation({
        ...location,
        distanceToSite,
        accuracyWarning,
        offSiteWarning,
        siteRadiusMeters,
      })
      sheets.setShowCheckInModal(true)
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
    openedWith: GeoPoint & Partial<PendingCheckInLocation>,
  ): Promise<void> {
    const notes = givenNotes.trim()
    const now = readTime()
    // Some phones date a fix to 1970 or to the future.
    const isPlausible = openedWith.timestamp >= work.shiftStartTime && openedWith.timestamp <= now
    // Whoever was called away completes the sheet later, perhaps elsewhere.
    const isOld = isPlausible && now - openedWith.timestamp > MINUTE_MS
    const fix = isOld ? findCurrentPlace(work, now) : openedWith
    const location = fix && { lat: fix.lat, lng: fix.lng, timestamp: fix.timestamp, accuracy: fix.accuracy }
    const { distanceToSite, accuracyWarning = false } = isOld ? {} : { ...sheets.pendingCheckInLocation, ...openedWith }
    const place = describePlace(location, site)
    const entry = {
      ...createEntry(
        LogEntryType.SYSTEM,
        notes ? `Manual Location Check-In\nNotes: ${notes}` : 'Manual Location Check-In',
        isPlausible && !isOld ? openedWith.timestamp : undefined,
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
    sheets.confirmRecorded('Location Status Updated')
  }

  return { handleLocationCheckIn, handleCheckInSubmit, isLocating }
}

/** Nobody waits for a new position in a basement. */
function findCurrentPlace({ currentLocation }: PatrolWork, now: number): GeoPoint | null {
  return currentLocation && now - currentLocation.timestamp <= 2 * MINUTE_MS ? currentLocation : null
}
