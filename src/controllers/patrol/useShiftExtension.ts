import { SHIFT_EXTENSION_MIN } from '../../config/constants'
import { usePatrol } from '../../providers/PatrolProvider'
import { useToast } from '../../providers/ToastProvider'
import { raiseAlertSurely } from '../../services/adminAlertService'
import { requestShiftExtension } from '../../services/shiftService'
import { AdminAlertType } from '../../types/alert'
import { LogAudience, LogEntryType } from '../../types/log'
import type { User } from '../../types/user'
import { readTime } from '../../utils/clock'
import { NIGHT_MS } from '../../utils/forgottenWatch'
import { createStableId } from '../../utils/stableId'
import { useAction } from '../useAction'
import type { GuardViewState } from '../useGuardView'
import { createEntry } from './useEntryRecorder'

const FAILURE = { title: 'Extension Failed', message: 'Could not extend shift. Try again.' }

type ExtendedPatrol = Pick<
  GuardViewState,
  'addLog' | 'currentLocation' | 'shiftLimits' | 'applyOverride' | 'forgottenSince' | 'setShowEndShiftSummary'
>

/** The "Extend" of the shift-limit banner: two more hours from now, once however often it is pressed. */
export function useShiftExtension(
  user: User,
  shiftId: string,
  { addLog, currentLocation, shiftLimits, applyOverride, forgottenSince, setShowEndShiftSummary }: ExtendedPatrol,
) {
  const { activeSite } = usePatrol()
  const toast = useToast()

  return useAction(async () => {
    // Extended today, yesterday's forgotten watch would go on through the next one: it has to be ended first. At a quiet gate,
    // nothing may have been recorded for hours before the lock.
    const idleSince = Math.max(forgottenSince ?? 0, shiftLimits.lockedAt ?? 0)
    if (forgottenSince !== null && readTime() - idleSince >= NIGHT_MS) return setShowEndShiftSummary(true)
    const { id: officerId, organizationId } = user
    if (!organizationId) {
      toast.warning('Extension Unavailable', 'No active shift found.')
      return
    }
    const officerName = user.name || 'Guard'
    if (!(await requestShiftExtension(shiftId, organizationId, officerName, SHIFT_EXTENSION_MIN, currentLocation))) {
      toast.error(FAILURE.title, FAILURE.message)
      return
    }
    applyOverride(SHIFT_EXTENSION_MIN)
    const type = AdminAlertType.SHIFT_EXTENDED
    void raiseAlertSurely({
      id: await createStableId(type, shiftId, shiftLimits.overrideUntil ?? 0),
      type,
      details: `${officerName} extended the shift at ${activeSite?.name} by 2 hours.`,
      officerId,
      organizationId,
      metadata: { shiftId, siteId: activeSite?.id, siteName: activeSite?.name },
    })
    addLog({
      ...createEntry(LogEntryType.SYSTEM, 'Shift extended by 2 hours. Admin has been notified.'),
      metadata: { isExtension: true },
      audience: LogAudience.OFFICER,
    })
    toast.info('Shift Extended', 'Your shift has been extended by 2 hours.')
  }, FAILURE)
}
