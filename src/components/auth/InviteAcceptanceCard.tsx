import { Check } from 'lucide-react'
import { Button } from '../ui/Button'
import { Notice } from '../ui/Notice'
import { AuthFrame } from './AuthFrame'
import { FormAlert } from './FormAlert'
import { describeRole } from './InviteBanner'
import type { InviteOffer } from './useInvite'

const INVITE_BENEFITS = ['Real-time patrol tracking', 'AI-powered reporting', 'Secure evidence capture']

const TEXTS = {
  join: {
    title: 'Join Organization',
    warning: null,
    accept: 'Accept Invitation',
    accepting: 'Joining...',
    decline: 'Not Now',
  },
  move: {
    title: 'Switch Organization',
    warning: 'This will move your account to the new organization. You will leave your current organization.',
    accept: 'Accept & Switch Organization',
    accepting: 'Switching...',
    decline: 'Stay in Current Organization',
  },
  update: {
    title: 'Update Team Access',
    warning: 'This will update your role or reporting structure.',
    accept: 'Accept & Update Access',
    accepting: 'Updating...',
    decline: 'Back to Dashboard',
  },
}

export function InviteAcceptanceCard({ offer, error }: { offer: InviteOffer; error: string | null }) {
  const { invitation, isAccepting } = offer
  const texts = TEXTS[offer.kind]
  return (
    <AuthFrame
      title={texts.title}
      description={
        <>
          {invitation.inviterName ? (
            <>
              <b className="text-foreground">{invitation.inviterName}</b> invited you as
            </>
          ) : (
            "You've been invited as"
          )}{' '}
          {describeRole(invitation.role)}
          {invitation.organizationName && (
            <>
              {' at '}
              <b className="text-foreground">{invitation.organizationName}</b>
            </>
          )}
        </>
      }
    >
      <div className="flex flex-col gap-4">
        <section className="rounded-xl border bg-card px-5 py-4">
          <h2 className="text-label text-muted-foreground uppercase">What you'll get</h2>
          <ul className="mt-2 flex flex-col gap-2 text-sm">
            {INVITE_BENEFITS.map((benefit) => (
              <li key={benefit} className="flex items-center gap-2.5">
                <Check className="size-4 text-success" />
                {benefit}
              </li>
            ))}
          </ul>
        </section>
        {texts.warning && <Notice tone="warning">{texts.warning}</Notice>}
        <FormAlert error={error} />
        <Button variant="primary" size="lg" icon={Check} isBusy={isAccepting} onClick={() => void offer.accept()}>
          {isAccepting ? texts.accepting : texts.accept}
        </Button>
        <Button size="lg" disabled={isAccepting} onClick={() => window.location.assign('/dashboard')}>
          {texts.decline}
        </Button>
      </div>
    </AuthFrame>
  )
}
