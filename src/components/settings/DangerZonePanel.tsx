/*
 * Shows the warning and the form that delete an organisation, and runs the deletion. The typed
 * name belongs to the parent and comes in as a prop; only an exact match with the organisation's
 * name enables the button. A submit runs one action in a fixed order: delete, report success,
 * wait, log out. A failure stops that order and is shown inside the panel.
 */
import { Trash2, TriangleAlert } from 'lucide-react'
import { useAction } from '../../controllers/useAction'
import { useToast } from '../../providers/ToastProvider'
import { deleteOrganization } from '../../services/organizationService'
import type { User } from '../../types/user'
import { wait } from '../../utils/wait'
import { Button } from '../ui/Button'
import { Input } from '../ui/Input'
import { Notice } from '../ui/Notice'
import { OpenWork } from './OpenWork'

/**
 * Time between the success message and the logout, in milliseconds: one and a half seconds.
 */
const READING_TIME_MS = 1500

interface DangerZonePanelProps {
  user: User
  /** Null until it is known. */
  organizationName: string | null
  /**
   * Held by the parent, so the text survives when this panel is unmounted.
   */
  typedName: string
  onTypedNameChange: (name: string) => void
  onLogout: () => Promise<void>
}

/** Deletes the whole agency, once its name has been typed. */
export function DangerZonePanel({
  user,
  organizationName,
  typedName,
  onTypedNameChange,
  onLogout,
}: DangerZonePanelProps) {
  const toast = useToast()
  // An empty name would be confirmed by an empty field.
  const isConfirmed = Boolean(organizationName) && typedName === organizationName

  // The steps depend on their order. When deleteOrganization rejects, the lines after it are
  // skipped: no success message appears and the user stays logged in. The error's text then
  // arrives in deletion.failure and is shown above the form.
  const deletion = useAction(
    async () => {
      // The action checks for itself and does not rely on the disabled button. The comparison is
      // exact, so for 'North Guard' neither 'north guard' nor 'North Guard ' with a trailing space
      // will do.
      if (!isConfirmed) return
      // Takes the id of the user, not that of the organisation.
      await deleteOrganization(user.id)
      // The two messages differ in what they promise: a super admin is told that the account
      // stays, others that it is gone. The logout below follows in both cases.
      if (user.isSuperAdmin) toast.success('Agency Deleted', 'Your account as a platform operator stays.')
      else toast.success('Account Deleted', 'Account deleted successfully. You will be logged out.')
      // The sign-in page shows nothing of before.
      await wait(READING_TIME_MS)
      // Awaited inside the action, so the button stays busy until the logout is done and a failed
      // logout counts as a failure of the action.
      await onLogout()
    },
    {
      title: 'Deletion Failed',
      fallback: 'Failed to delete account. Please try again or contact support.',
      shown: 'inPlace',
    },
  )

  return (
    <section className="flex flex-col gap-4 rounded-2xl border border-destructive/40 bg-destructive/5 p-5">
      <h2 className="flex items-center gap-2 text-base font-semibold text-destructive">
        <TriangleAlert className="size-5" />
        Danger Zone
      </h2>
      <div>
        <h3 className="text-sm font-semibold">Delete Organization</h3>
        <p className="text-sm text-muted-foreground">
          Permanently delete your agency account, all sites, personnel records, and logs.{' '}
          <strong className="text-destructive">This cannot be undone.</strong> Hours that are not paid yet go, too: a
          payroll mail ends with the last week or month, so first export the hours since then from each officer's
          profile.
          {user.organizationId && <OpenWork organizationId={user.organizationId} />}
        </p>
      </div>
      {deletion.failure && <Notice tone="destructive">{deletion.failure}</Notice>}
      <form
        className="flex flex-wrap gap-3"
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and reload the page in the
          // middle of the deletion.
          event.preventDefault()
          void deletion.run()
        }}
      >
        <Input
          aria-label="Organization name to confirm"
          autoComplete="off"
          placeholder={organizationName ? `Type "${organizationName}" to confirm` : ''}
          value={typedName}
          onChange={({ target }) => onTypedNameChange(target.value)}
          className="min-w-[min(100%,16rem)] flex-1"
        />
        <Button type="submit" variant="destructive" icon={Trash2} isBusy={deletion.isBusy} disabled={!isConfirmed}>
          Delete Account
        </Button>
      </form>
    </section>
  )
}
