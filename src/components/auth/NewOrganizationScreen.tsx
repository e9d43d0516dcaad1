import { type FormEvent, useState } from 'react'
import { useNavigate } from 'react-router'
import { AGREED_INVITE_KEY } from '../../config/storageKeys'
import { useAction } from '../../controllers/useAction'
import { useLoad } from '../../controllers/useLoad'
import { useAuth } from '../../providers/AuthProvider'
import { createOrganization, findOwnInvitation } from '../../services/profileService'
import { type User, UserRole } from '../../types/user'
import { Button } from '../ui/Button'
import { Field } from '../ui/Field'
import { Input } from '../ui/Input'
import { Notice } from '../ui/Notice'
import { AuthFrame } from './AuthFrame'

/** For people who signed in and belong nowhere yet: an agency of their own, or the way to an invitation. */
export function NewOrganizationScreen({ user }: { user: User }) {
  const { logout, updateCurrentUser } = useAuth()
  const navigate = useNavigate()
  const { data: invitation } = useLoad(findOwnInvitation, [])
  const [name, setName] = useState('')
  const opening = useAction(
    async () => {
      await createOrganization(name.trim())
      updateCurrentUser({ ...user, role: UserRole.ADMIN })
      // A new page builds the session afresh with the changed profile.
      window.location.assign('/dashboard')
    },
    { title: 'Could Not Create the Agency' },
  )

  function join(token: string) {
    localStorage.setItem(AGREED_INVITE_KEY, token)
    void navigate(`/auth/accept-invite?token=${encodeURIComponent(token)}`)
  }

  function open(event: FormEvent) {
    event.preventDefault()
    if (name.trim()) void opening.run()
  }

  return (
    <AuthFrame
      title="No Organization Yet"
      description={
        <>
          Your account <b className="text-foreground wrap-anywhere">{user.email}</b> belongs to no agency.
          {!invitation &&
            ' If you have signed in here with another address before, sign out and use that one. If you are new, ask the administrator of your agency to invite this address and open the link in the email.'}
        </>
      }
    >
      {invitation && (
        <Notice
          title={`${invitation.inviter_name ?? 'An administrator'} invited you to ${invitation.agency}`}
          className="mb-6"
        >
          <Button variant="primary" onClick={() => join(invitation.token)} className="mt-2 w-full">
            Join {invitation.agency}
          </Button>
        </Notice>
      )}
      <form onSubmit={open} className="flex flex-col gap-4">
        <Field id="new-agency" label="Agency / Org Name" hint="Opens an agency of your own, with you as administrator">
          <Input
            required
            autoComplete="organization"
            placeholder="Acme Security Co"
            value={name}
            onChange={(event) => setName(event.target.value)}
          />
        </Field>
        <Button type="submit" variant="primary" size="lg" isBusy={opening.isBusy} disabled={!name.trim()}>
          Create Agency
        </Button>
        <Button size="lg" onClick={() => void logout()}>
          Sign Out
        </Button>
      </form>
    </AuthFrame>
  )
}
