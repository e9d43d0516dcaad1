import { usePatrol } from '../../providers/PatrolProvider'
import { useToast } from '../../providers/ToastProvider'
import { createAdminAlert } from '../../services/adminAlertService'
import { requestShiftExtension } from '../../services/shiftService'
import { AdminAlertType } from '../../types/alert'
import { LogEntryType } from '../../types/log'
import type { User } from '../../types/user'
import { useAction } from '../useAction'
import type { GuardViewState } from '../useGuardView'
import { createEntry } from './useEntryRecorder'

const EXTENSION_MIN = 120
const FAILURE = { title: 'Extension Failed', message: 'Could not extend shift. Try again.' }

/** The "Extend" of the shift-limit banner: two more hours from now, once however often it is pressed. */
export function useShiftExtension(
  user: User,
  shiftId: string,
  { addLog, currentLocation }: Pick<GuardViewState, 'addLog' | 'currentLocation'>,
  applyOverride: (minutes: number) => void,
) {
  const { activeSite } = usePatrol()
  const toast = useToast()

  return useAction(async () => {
    const { id: officerId, organizationId } = user
    if (!organizationId) {
      toast.warning('Extension Unavailable', 'No active shift found.')
      return
    }
    const officerName = user.name || 'Guard'
    if (!(await requestShiftExtension(shiftId, organizationId, officerName, EXTENSION_MIN, currentLocation))) {
      toast.error(FAILURE.title, FAILURE.message)
      return
    }
    applyOverride(EXTENSION_MIN)
    void createAdminAlert({
      type: AdminAlertType.SHIFT_EXTENDED,
      details: `${officerName} extended the shift at ${activeSite?.name} by 2 hours.`,
      officerId,
      organizationId,
      metadata: { shiftId, siteId: activeSite?.id, siteName: activeSite?.name },
    })
    addLog({
      ...createEntry(LogEntryType.SYSTEM, 'Shift extended by 2 hours. Admin has been notified.'),
      metadata: { isExtension: true },
    })
    toast.info('Shift Extended', 'Your shift has been extended by 2 hours.')
  }, FAILURE)
}
