import { createLogger } from '../../config/logger'
import { pathStorageKey } from '../../config/storageKeys'
import { answerSoon } from '../../services/backend/backendAnswers'
import { hasSessionEnded } from '../../services/backend/deviceSession'
import { saveGuardPathPoints } from '../../services/guardPathService'
import { createLogEntry } from '../../services/logService'
import { offlineService } from '../../services/offlineService'
import { closeShift } from '../../services/shiftEndService'
import { LogEntryType, PatrolLogAction } from '../../types/log'
import type { ShiftEnd } from '../../types/patrol'
import type { PathPoint, Site } from '../../types/site'
import { TimeLogStatus, type User } from '../../types/user'
import { readTime } from '../../utils/clock'
import { readStoredJson } from '../../utils/readStoredJson'
import { clearPatrolSession } from './clearPatrol'
import type { PatrolStore } from './patrolStore'

const logger = createLogger('PatrolContext')

/** True when the shift is closed; otherwise the officer has read why not, and the patrol goes on. */
export async function endShift(
  store: PatrolStore,
  { at: endTime, isReportWaiting = false, watch }: ShiftEnd = { at: readTime() },
): Promise<boolean> {
  const { user, dbConnected, toast, refreshData, setUsers } = store.surroundings
  const { activeSite, ...running } = store.getState()
  const { site, shiftStartTime, shiftId } = watch ?? { ...running, site: activeSite }
  if (!user || !shiftStartTime || !site || !shiftId) return false
  try {
    if (dbConnected) await saveLastPath(user.id, shiftId, isReportWaiting)
    if (dbConnected && !isReportWaiting) {
      const { organizationId } = user
      await closeShift({ userId: user.id, shiftId, organizationId, startTime: shiftStartTime, endTime })
      void refreshData()
    } else if (!dbConnected) {
      const hours = { id: `tl-${endTime}`, date: shiftStartTime, startTime: shiftStartTime, endTime }
      const addHours = (person: User) => ({
        ...person,
        timeLogs: [...(person.timeLogs ?? []), { ...hours, status: TimeLogStatus.PENDING }],
      })
      setUsers((users) => users.map((person) => (person.id === user.id ? addHours(person) : person)))
    }
  } catch (error) {
    logger.error('Error ending shift:', error)
    if (await hasSessionEnded(error)) toast.error('Session Expired', 'Please sign in again before ending your patrol.')
    else toast.error('Failed to End Shift', 'Could not update your status in the database. Please try again.')
    return false
  }
  const record = recordEnd(user, site, { shiftId, startTime: shiftStartTime, endTime })
  // Without a network it is kept at once, and nobody waits for more.
  if (!isReportWaiting) await record
  if (store.getState().shiftId === shiftId) clearPatrolSession(store)
  const outlook = isReportWaiting ? '. Your agency learns of it once this app is open with a connection.' : ''
  toast.success('Shift Ended', `Completed patrol at ${site.name}${outlook}`)
  return true
}

/** The points that no upload has taken yet are among them; known ones change nothing. What can't go up now waits. */
async function saveLastPath(userId: string, shiftId: string, isOffline: boolean): Promise<void> {
  const path = readStoredJson<PathPoint[]>(pathStorageKey(userId), [])
  let missing = path.filter((point) => point.shiftId === shiftId)
  try {
    if (!isOffline) ({ failedPoints: missing = [] } = await answerSoon(saveGuardPathPoints(missing)))
  } catch (error) {
    logger.error('Final path save failed:', error)
  }
  if (missing.length > 0) offlineService.enqueuePathPoints(userId, missing)
}

async function recordEnd(
  user: User,
  site: Site,
  { shiftId, startTime, endTime }: { shiftId: string; startTime: number; endTime: number },
): Promise<void> {
  const metadata = {
    action: PatrolLogAction.PATROL_END,
    siteName: site.name,
    endTime,
    shiftDurationMs: endTime - startTime,
  }
  const content = `Patrol Ended at ${site.name}`
  // By the shift's own id, two phones that end it at once leave one entry.
  const { organizationId } = user
  await createLogEntry(user.id, site.id, LogEntryType.SYSTEM, content, null, metadata, shiftId, undefined, {
    organizationId,
    shiftId,
    occurredAt: endTime,
  }).catch((error) => logger.error('Failed to create patrol end log:', error))
}
