import { useMemo } from 'react'
import { usePatrol } from '../providers/PatrolProvider'
import type { SelfGuardMarker } from '../types/patrol'
import type { Site } from '../types/site'
import type { User } from '../types/user'
import type { PatrolWork } from './patrol/patrolWork'
import { useGuardCore } from './patrol/useGuardCore'
import { usePatrolActions } from './patrol/usePatrolActions'
import { usePatrolMedia } from './patrol/usePatrolMedia'
import { usePatrolSheets } from './patrol/usePatrolSheets'

export { playErrorCue, playSuccessCue } from '../services/haptics'
export { getBestPosition } from '../services/positionService'
export { verifyOnSite } from '../utils/siteVerification'

/** The simulated patrol announces its changes of accuracy only: the position filters judge real fixes. */
export function simulateGpsAccuracy(_isBad = false, _accuracyM = 100): void {}

export type GuardViewState = ReturnType<typeof useGuardView>

/** The patrol controller: everything behind the patrol screen, mounted for as long as the patrol runs. */
export function useGuardView(user: User, site: Site, shiftStartTime: number, shiftId: string) {
  const { persistCheckpointLastScanned } = usePatrol()
  const core = useGuardCore(user, site, shiftStartTime, shiftId)
  const sheets = usePatrolSheets(user.id)
  const { status, battery, timeline, currentLocation, pathHistory, voice } = core
  const { clearLogs, ...shownTimeline } = timeline
  const { logs, removeLog } = shownTimeline

  const work: PatrolWork = {
    user,
    site,
    shiftStartTime,
    shiftId,
    currentLocation,
    batteryLevel: battery.level,
    addLog: timeline.addLog,
    removeLog,
    setStatus: core.setStatus,
    performManualCheckIn: core.performManualCheckIn,
    async askPatrolAgent(query) {
      const { askPatrolAgent } = await import('./patrol/askPatrolAgent')
      return askPatrolAgent(query, { user, site, shiftStartTime, logs })
    },
    markCheckpointScanned(checkpointId, scannedAt) {
      persistCheckpointLastScanned(site.id, checkpointId, scannedAt)
      core.forgetOverdue(checkpointId)
    },
    sheets,
  }
  const actions = usePatrolActions(work)
  const media = usePatrolMedia(work)

  const selfGuard = useMemo<SelfGuardMarker>(
    () => ({
      id: user.id,
      name: user.name,
      status,
      batteryLevel: battery.level,
      currentLocation: currentLocation ?? undefined,
      path: pathHistory,
      assignedRoute: site.name,
    }),
    [user.id, user.name, status, battery.level, currentLocation, pathHistory, site.name],
  )
  const mapGuards = useMemo(() => [selfGuard], [selfGuard])
  const { confirmRecorded, setPendingCheckInLocation, ...shownSheets } = sheets
  const { error: voiceError, ...shownVoice } = voice

  return {
    ...shownTimeline,
    status,
    currentLocation,
    gpsSignalLost: core.gpsSignalLost,
    shiftLimits: core.shiftLimits,
    applyOverride: core.applyOverride,
    forgottenSince: core.forgottenSince,
    battery,
    selfGuard,
    mapGuards,
    ...shownSheets,
    ...shownVoice,
    voiceError,
    ...core.trackingGap,
    ...actions,
    ...media,
  }
}
