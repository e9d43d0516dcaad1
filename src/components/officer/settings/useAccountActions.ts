import { guardOnboardingSeenKey } from '../../../config/storageKeys'
import { useAction } from '../../../controllers/useAction'
import { useAuth } from '../../../providers/AuthProvider'
import { hasUnsentWork } from '../../../providers/auth/unsentWork'
import { useData } from '../../../providers/DataProvider'
import { usePatrol } from '../../../providers/PatrolProvider'
import { useToast } from '../../../providers/ToastProvider'
import { isOnPatrol } from '../../../services/guardService'
import { saveReportFile } from '../../../services/reports/reportDownload'
import { deleteUserData, exportUserData } from '../../../services/userDataService'
import type { User } from '../../../types/user'
import { wait } from '../../../utils/wait'

const SIGN_OUT_AFTER_MS = 1500

/** What an officer may do with their own account and data. */
export function useAccountActions(user: User, onLogout: () => unknown) {
  const toast = useToast()
  const { updateCurrentUser } = useAuth()
  const { updateUser } = useData()
  const { shiftId } = usePatrol()
  const organizationId = user.organizationId ?? ''

  const exporting = useAction(
    async () => {
      const data = await exportUserData(organizationId, user.id, user.id)
      // The phone shell downloads nothing by itself.
      await saveReportFile({
        filename: `tarvoxen-quarn-data-export-${new Date().toISOString().slice(0, 10)}.json`,
        mimeType: 'application/json',
        content: JSON.stringify(data, null, 2),
        encoding: 'utf8',
      })
      toast.success('Data exported successfully')
    },
    { title: 'Failed to export data. Please try again.' },
  )

  const replaying = useAction(
    async () => {
      const onboardingStatus = { ...user.onboardingStatus, guard: false }
      updateCurrentUser(await updateUser({ ...user, onboardingStatus }, user))
      localStorage.setItem(guardOnboardingSeenKey(user.id), shiftId ?? '')
      toast.success('Tour Reset', 'The patrol tour will replay on your next shift.')
    },
    { title: 'Tour Reset Failed' },
  )

  const deleting = useAction(
    async () => {
      // The office would miss the end of it.
      if (await isOnPatrol(user.id)) return toast.error('End your watch first.')
      // Nobody could send it afterwards.
      if (await hasUnsentWork(user.id)) {
        const message = 'Some of what you recorded is still on this device. Delete your account once it has been sent.'
        return toast.error('Not Sent Yet', message)
      }
      const options = { deleteProfile: true, deleteAuthUser: true }
      const result = await deleteUserData(organizationId, user.id, user.id, options)
      if (!result.success) {
        toast.error(result.error || 'Failed to delete account. Contact your administrator.')
        return
      }
      toast.success('Your account has been deleted.')
      // Busy until then: nothing is left to delete.
      await wait(SIGN_OUT_AFTER_MS)
      void onLogout()
    },
    { title: 'Failed to delete account. Please contact your administrator.' },
  )

  return { exporting, replaying, deleting }
}
