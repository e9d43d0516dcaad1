import { createLogger } from '../../config/logger'
import { startPatrol as startBackendPatrol } from '../../services/guardService'
import { sendPendingShiftReports } from '../../services/reports/pendingReportWatch'
import { takeBackShift } from '../../services/shiftService'
import type { PatrolStartOptions } from '../../types/patrol'
import type { Site } from '../../types/site'
import type { User } from '../../types/user'
import { readTime } from '../../utils/clock'
import { checkGuardCardEligibility } from '../../utils/guardCard'
import { beginPatrol } from './beginPatrol'
import { type BegunStart, forgetBegunStarts, keepBegunStart } from './begunStart'
import type { PatrolStore } from './patrolStore'
import { restoreSession } from './restoreSession'

const logger = createLogger('PatrolContext')

/** False when the start was refused, after the officer has read why. Nothing is left of one that fails. */
export async function startPatrol(store: PatrolStore, site: Site, options?: PatrolStartOptions): Promise<boolean> {
  const { user, dbConnected, toast, setGuardViewMode } = store.surroundings
  if (!user || !mayStart(store, user)) return false

  // Everything that is recorded from now on names it, without a network too.
  const shiftId = crypto.randomUUID()
  const start: BegunStart = { shiftId, entryId: crypto.randomUUID(), options }
  keepBegunStart(start)
  let isClaimed = false
  try {
    let startTime = readTime()
    if (dbConnected) {
      const claim = () => startBackendPatrol(user.id, site.id, site.name, user.role, user.organizationId, shiftId)
      // The last patrol may still wait to be ended by its report, which a line that has just come back lets through.
      await sendPendingShiftReports()
      let result = await claim()
      const isLastEnded = !result.isOnPatrol || (await sendPendingShiftReports())
      if (result.isOnPatrol && isLastEnded) result = await claim()
      if (!isLastEnded) {
        toast.error('Cannot Start Patrol', 'The end of your last patrol is still being sent. Try again in a moment.')
      } else if (result.authError) toast.error('Session Expired', 'Please sign in again to start patrol.')
      else if (result.isOnPatrol) {
        const onResume = () => void restoreSession(store)
        store.elsewhereToastId = toast.error('Cannot Start Patrol', result.error, { onResume })
      } else if (!result.success) toast.error('Cannot Start Patrol', result.error)
      if (!result.success) return false
      isClaimed = true
      startTime = result.startTime ?? startTime
    }
    await beginPatrol(store, user, site, startTime, start)
    forgetBegunStarts()
    return true
  } catch (error) {
    if (store.getState().activeSite) {
      store.forget()
      setGuardViewMode('DASHBOARD')
    }
    if (isClaimed) void takeBackShift(shiftId)
    throw error
  }
}

function mayStart(store: PatrolStore, user: User): boolean {
  const { toast } = store.surroundings
  const { activeSite } = store.getState()
  if (activeSite) {
    toast.warning('Already on Patrol', `You are currently patrolling ${activeSite.name}`)
    return false
  }
  if (user.is_demo) return true
  const { status, canStartPatrol, message = 'Invalid Guard Card' } = checkGuardCardEligibility(user.guardCard)
  if (!canStartPatrol) {
    toast.error('Cannot Start Patrol', message)
    logger.warn('Patrol start blocked by guard card:', user.id, status, message)
  } else if (status === 'EXPIRING') toast.warning('Guard Card Expiring', message)
  return canStartPatrol
}
