import { RotateCw, Send, TriangleAlert, UserPlus, X } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { DAY_MS } from '../../../config/constants'
import { useAction } from '../../../controllers/useAction'
import { useToast } from '../../../providers/ToastProvider'
import { type Invitation, InvitationStatus } from '../../../types/invitation'
import { countOf } from '../../../utils/countOf'
import { DATE } from '../../../utils/timeOfDay'
import { getWebAppUrl } from '../../../utils/webAppUrl'
import { Avatar } from '../../ui/Avatar'
import { Badge } from '../../ui/Badge'
import { Button } from '../../ui/Button'
import { Card } from '../../ui/Card'
import { Collapsible } from '../../ui/Collapsible'
import { ConfirmDialog } from '../../ui/ConfirmDialog'
import { CopyButton } from '../../ui/CopyButton'
import { LoadingState } from '../../ui/LoadingState'
import type { Invitations } from './useInvitations'

/** So many would push the people of the agency out of sight. */
const MANY_INVITATIONS = 10

interface InvitationSectionsProps {
  invitations: Invitations
  onReinvite: (invitation: Invitation) => void
}

/** Nothing while nobody was invited lately. */
export function InvitationSections({ invitations, onReinvite }: InvitationSectionsProps) {
  const { pendingInvitations: pending, invitationHistory: history, isLoadingHistory } = invitations
  const [isClearing, setIsClearing] = useState(false)
  if (pending.length === 0 && history.length === 0) return null

  return (
    <Card isFlush>
      <div className="divide-y">
        {pending.length > 0 && (
          <Collapsible
            startsOpen={pending.length < MANY_INVITATIONS}
            icon={Send}
            title={<SectionTitle title="Pending Invitations" subtitle="Awaiting response" />}
            trailing={<Badge variant="info">{pending.length}</Badge>}
            className="px-4 sm:px-5"
          >
            <ul className="divide-y border-t">
              {pending.map((invitation) => (
                <PendingInvitation key={invitation.id} invitation={invitation} invitations={invitations} />
              ))}
            </ul>
          </Collapsible>
        )}
        {(history.length > 0 || isLoadingHistory) && (
          <Collapsible
            icon={RotateCw}
            title={
              <SectionTitle
                title="Invitation History"
                subtitle={isLoadingHistory ? 'Loading...' : countOf(history.length, 'past invitation')}
              />
            }
            className="px-4 sm:px-5"
          >
            {isLoadingHistory && history.length === 0 ? (
              <LoadingState />
            ) : (
              <ul className="divide-y border-t">
                {history.map((invitation) => (
                  <PastInvitation
                    key={invitation.id}
                    invitation={invitation}
                    onReinvite={() => onReinvite(invitation)}
                  />
                ))}
              </ul>
            )}
          </Collapsible>
        )}
        <div className="px-4 py-1 sm:px-5">
          <Button
            size="sm"
            variant="ghost"
            onClick={() => setIsClearing(true)}
            className="-ml-3 hover:text-destructive!"
          >
            Clear All Invites
          </Button>
        </div>
      </div>
      {isClearing && (
        <ConfirmDialog
          isDestructive
          title="Clear All Invites"
          confirmLabel="Delete"
          onConfirm={invitations.clearAll}
          onClose={() => setIsClearing(false)}
        >
          Delete all invitations for this organization? This will permanently remove pending, accepted, expired, and
          revoked invite records.
        </ConfirmDialog>
      )}
    </Card>
  )
}

function SectionTitle({ title, subtitle }: { title: string; subtitle: string }) {
  return (
    <>
      {title} <span className="font-normal text-muted-foreground max-sm:block sm:ml-2">{subtitle}</span>
    </>
  )
}

function PendingInvitation({ invitation, invitations }: { invitation: Invitation; invitations: Invitations }) {
  const toast = useToast()
  const appUrl = getWebAppUrl()
  const { name, token, resentCount, expiresAt } = invitation
  const resend = useAction(() => invitations.resend(invitation), { title: 'Resend Failed' })
  const revoke = useAction(() => invitations.revoke(invitation), { title: 'Revoke Failed' })
  const days = Math.ceil((Date.parse(expiresAt) - Date.now()) / DAY_MS)
  return (
    <InvitationRow
      invitation={invitation}
      badge={
        <Badge size="sm" variant={invitation.role === 'ADMIN' ? 'info' : 'success'}>
          {invitation.role}
        </Badge>
      }
      details={
        <>
          {days <= 2 ? (
            <Badge variant="warning" icon={TriangleAlert} className="normal-case!">
              Expires in {days}d
            </Badge>
          ) : (
            <span>Expires {DATE.format(expiresAt)}</span>
          )}
          {resentCount > 0 && <span>Resent {resentCount}x</span>}
        </>
      }
    >
      {token && appUrl && (
        <CopyButton
          hasLabel
          label="Copy Link"
          title="Copy invite link"
          subject={name}
          failureMessage="Could not copy link to clipboard"
          text={`${appUrl}/auth/accept-invite?token=${token}`}
          onCopy={() => toast.success('Link Copied', 'Share this link with the invited guard')}
        />
      )}
      <Button
        size="sm"
        icon={RotateCw}
        title="Resend invitation email"
        subject={name}
        isBusy={resend.isBusy}
        onClick={resend.run}
      >
        Resend
      </Button>
      <Button
        size="sm"
        variant="ghost"
        icon={X}
        title="Revoke invitation"
        aria-label={`Revoke ${name}`}
        isBusy={revoke.isBusy}
        onClick={revoke.run}
        className="max-sm:ml-auto hover:text-destructive!"
      >
        <span className="max-sm:hidden">Revoke</span>
      </Button>
    </InvitationRow>
  )
}

function PastInvitation({ invitation, onReinvite }: { invitation: Invitation; onReinvite: () => void }) {
  const { name, status, acceptedAt, createdAt, expiresAt } = invitation
  const isAccepted = status === InvitationStatus.ACCEPTED
  const isRevoked = status === InvitationStatus.REVOKED
  const day = isAccepted ? acceptedAt : isRevoked ? createdAt : expiresAt
  return (
    <InvitationRow
      invitation={invitation}
      badge={
        <Badge size="sm" variant={isAccepted ? 'success' : isRevoked ? 'danger' : 'neutral'}>
          {isAccepted ? 'Accepted' : isRevoked ? 'Revoked' : 'Expired'}
        </Badge>
      }
      details={day && <span>{DATE.format(day)}</span>}
    >
      {!isAccepted && (
        <Button
          size="sm"
          icon={UserPlus}
          title="Send new invitation"
          aria-label={`Re-invite ${name}`}
          onClick={onReinvite}
        >
          <span className="max-sm:hidden">Re-invite</span>
        </Button>
      )}
    </InvitationRow>
  )
}

interface InvitationRowProps {
  invitation: Invitation
  badge: ReactNode
  details: ReactNode
  /** Buttons. */
  children: ReactNode
}

function InvitationRow({ invitation: { name, email }, badge, details, children }: InvitationRowProps) {
  return (
    <li className="flex flex-wrap items-center gap-x-4 gap-y-2 py-2.5 text-sm">
      <Avatar name={name} size={36} />
      <div className="min-w-40 flex-1 max-sm:min-w-3/4">
        <p className="flex items-center gap-2 font-semibold">
          <span className="truncate">{name}</span>
          {badge}
        </p>
        <p className="truncate text-muted-foreground">{email}</p>
      </div>
      <p className="flex items-center gap-3 text-muted-foreground">{details}</p>
      <div className="flex flex-wrap items-center gap-2 empty:hidden max-sm:ml-auto max-sm:has-[>*+*]:w-full">
        {children}
      </div>
    </li>
  )
}
