import { Send, Shield } from 'lucide-react'
import { useEffect, useId, useState } from 'react'
import { useAction } from '../../../controllers/useAction'
import { useAuth } from '../../../providers/AuthProvider'
import { UserRole } from '../../../types/user'
import { ValidationError } from '../../../utils/errors'
import { EMAIL_PATTERN } from '../../../utils/validation'
import { Button } from '../../ui/Button'
import { Field } from '../../ui/Field'
import { Input } from '../../ui/Input'
import { Notice } from '../../ui/Notice'
import { Sheet } from '../../ui/Sheet'

const CLOSING_DELAY_MS = 2000

export interface InviteDraft {
  name: string
  email: string
}
export const NO_INVITE: InviteDraft = { name: '', email: '' }

interface InviteDialogProps {
  /** Lives outside, so that what was typed is still there when the dialog is opened again. */
  draft: InviteDraft
  onChange: (draft: InviteDraft) => void
  onSent: () => Promise<unknown>
  onClose: () => void
}

export function InviteDialog({ draft, onChange, onSent, onClose }: InviteDialogProps) {
  const { currentUser } = useAuth()
  const formId = useId()
  const [sentTo, setSentTo] = useState<string | null>(null)

  // biome-ignore lint/correctness/useExhaustiveDependencies: counts from the moment of sending.
  useEffect(() => {
    if (!sentTo) return
    const timer = setTimeout(onClose, CLOSING_DELAY_MS)
    return () => clearTimeout(timer)
  }, [sentTo])

  const invitation = useAction(
    async () => {
      if (sentTo) return
      const { name, email } = draft
      if (!EMAIL_PATTERN.test(email)) throw new ValidationError('Please enter a valid email address.', 'Email')
      const { sendInviteEmail } = await import('../../../services/resendService')
      const sending = sendInviteEmail({
        to: email,
        name,
        inviterName: currentUser?.name || 'Admin',
        inviterEmail: currentUser?.email ?? '',
        role: UserRole.GUARD,
        ownerId: currentUser?.ownerId ?? currentUser?.id,
        organizationId: currentUser?.organizationId,
      })
      await sending.catch((failure) => {
        // Perhaps a colleague has invited this person meanwhile.
        void onSent()
        throw failure
      })
      onChange(NO_INVITE)
      await onSent()
      setSentTo(email)
    },
    {
      title: 'Invitation Failed',
      fallback: 'Failed to send invitation email. Please check your Resend configuration and try again.',
      shown: 'inPlace',
    },
  )
  const isSending = invitation.isBusy

  return (
    <Sheet
      isForm
      // What was typed is there again at the next opening.
      isSaved
      title="Invite Team Member"
      description="They'll receive an email with a secure link"
      onClose={onClose}
      isLocked={isSending}
      footer={
        <Button
          type="submit"
          form={formId}
          variant="primary"
          icon={Send}
          isBusy={isSending}
          disabled={!!sentTo}
          className="w-full"
        >
          {isSending ? 'Sending Invitation...' : 'Send Invitation'}
        </Button>
      }
    >
      <form
        id={formId}
        onSubmit={(event) => {
          event.preventDefault()
          void invitation.run()
        }}
        className="grid gap-4"
      >
        <div>
          <p className="mb-1.5 text-sm font-medium">Role</p>
          <div className="flex items-center gap-3 rounded-xl border border-primary/40 bg-primary/5 px-4 py-3 text-sm">
            <Shield className="size-5 shrink-0 text-primary" />
            <div>
              <p className="font-semibold">Security Officer</p>
              <p className="text-muted-foreground">Patrol, scan checkpoints &amp; report</p>
            </div>
          </div>
        </div>
        <Field label="Full Name" isRequired>
          <Input
            autoComplete="name"
            placeholder="Jordan Blake"
            value={draft.name}
            readOnly={isSending}
            onChange={({ target }) => onChange({ ...draft, name: target.value })}
          />
        </Field>
        <Field label="Email Address" isRequired>
          <Input
            type="email"
            autoComplete="email"
            placeholder="jordan@example.com"
            value={draft.email}
            readOnly={isSending}
            onChange={({ target }) => onChange({ ...draft, email: target.value })}
          />
        </Field>
        {sentTo && (
          <Notice tone="success" title="Invitation Sent">
            Invitation sent successfully to {sentTo}!
          </Notice>
        )}
        {invitation.failure && <Notice tone="destructive">{invitation.failure}</Notice>}
        <p className="text-sm text-muted-foreground">
          Invitation expires in 7 days. Recipient must create a password to join.
        </p>
      </form>
    </Sheet>
  )
}
