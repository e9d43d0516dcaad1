import { lastPathSaveKey, pathStorageKey } from '../../config/storageKeys'
import { syncBackgroundActiveShift } from '../../services/device/backgroundRunner'
import { clearCheckpointAlertState } from '../../services/sites/checkpointAlertLevels'
import { clearStoredShiftLogs } from '../../services/timeline/timelineCache'
import type { ClearPatrolOptions } from '../../types/patrol'
import { UserRole } from '../../types/user'
import { keepPatrolHere, type PatrolStore } from './patrolStore'

/** Drops the patrol on this device and brings the officer home. The backend is not asked. */
export function clearPatrolSession(store: PatrolStore, options: ClearPatrolOptions = {}): void {
  const { user, toast } = store.surroundings
  const { activeSite } = store.getState()
  store.forget()
  // Otherwise the next sign-in would tell of the end as of news.
  keepPatrolHere(user?.id, null)
  void syncBackgroundActiveShift()
  if (user) {
    for (const key of [pathStorageKey(user.id), lastPathSaveKey(user.id)]) localStorage.removeItem(key)
    clearShiftTraces(user.id)
  }
  // Of a patrol that ended before the sign-in, its officer reads on the way into the next one.
  if (activeSite) showHome(store)
  if (!options.showToast) return
  const { toastTitle = 'Shift Ended', toastMessage } = options
  const message = toastMessage ?? 'This patrol was completed by the system or from another session.'
  // It stays until the next one: the phone may lie in a pocket.
  toast.removeToast(store.elsewhereToastId)
  store.elsewhereToastId = toast.addToast({ type: 'warning', title: toastTitle, message, duration: 0 })
}

/** What the device knows of the last shift alone. */
export function clearShiftTraces(userId: string): void {
  clearStoredShiftLogs(userId)
  clearCheckpointAlertState(userId)
}

function showHome({ surroundings }: PatrolStore): void {
  if (surroundings.user?.role !== UserRole.GUARD) surroundings.setAdminViewMode('DASHBOARD')
  surroundings.setGuardViewMode('DASHBOARD')
}
