import { CalendarClock, PartyPopper } from 'lucide-react'
import type { InvitationDetails } from '../../types/invitation'
import { UserRole } from '../../types/user'
import { DATE } from '../../utils/timeOfDay'

export function InviteBanner({ invitation }: { invitation: InvitationDetails }) {
  const { inviterName, organizationName, role, expiresAt } = invitation
  return (
    <div className="flex items-center gap-4 rounded-xl border border-primary/25 bg-primary/10 px-4 py-3 text-sm">
      <PartyPopper className="size-6 shrink-0 text-primary" />
      <div>
        <p className="text-base font-semibold">{organizationName}</p>
        <p>
          {inviterName ? (
            <>
              <b>{inviterName}</b> invited you to join as a{' '}
            </>
          ) : (
            "You've been invited to join as a "
          )}
          <b>{describeRole(role)}</b>
        </p>
        {expiresAt && (
          <p className="mt-1 flex items-center gap-1.5 text-muted-foreground">
            <CalendarClock className="size-3.5" />
            Expires {DATE.format(expiresAt)}
          </p>
        )}
      </div>
    </div>
  )
}

export function describeRole(role: UserRole): string {
  return role === UserRole.ADMIN ? 'Administrator' : 'Security Officer'
}
