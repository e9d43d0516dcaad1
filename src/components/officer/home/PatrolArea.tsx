import { IdCard, Lock, Navigation, ShieldCheck } from 'lucide-react'
import type { GuardCardGateStatus } from '../../../types/patrol'
import { Button } from '../../ui/Button'
import type { Icon } from '../../ui/icon'

/** Why the card does not let the officer go on patrol; the others do. */
const REFUSALS: Partial<Record<GuardCardGateStatus, string>> = {
  EXPIRED: 'License expired — renew to patrol',
  REJECTED: 'Card rejected — upload new card',
  PENDING: 'Awaiting verification — tap to check',
  MISSING: 'Upload & verify to start patrol',
}

interface PatrolAreaProps {
  cardStatus: GuardCardGateStatus
  onStartPatrol: () => void
  onOpenWizard: () => void
}

/** The way into a patrol, or to the card that it needs. */
export function PatrolArea({ cardStatus, onStartPatrol, onOpenWizard }: PatrolAreaProps) {
  const refusal = REFUSALS[cardStatus]
  if (refusal) {
    return (
      <div className="short:order-first">
        <LargeButton icon={IdCard} title="Guard Card Required" detail={refusal} onClick={onOpenWizard} />
        <p className="mt-2 text-center text-sm text-muted-foreground">A valid guard card is required to start patrol</p>
      </div>
    )
  }
  return (
    // A phone on its side has room for little else.
    <div className="flex flex-col gap-3 short:order-first">
      <LargeButton icon={Navigation} title="Initiate Patrol" detail="Ready for deployment" onClick={onStartPatrol} />
      <p className="flex justify-center gap-6 text-label text-muted-foreground uppercase">
        <span className="flex items-center gap-1.5">
          <Lock className="size-3.5" />
          GPS Encrypted
        </span>
        <span className="flex items-center gap-1.5">
          <ShieldCheck className="size-3.5" />
          Secure Link
        </span>
      </p>
      {cardStatus === 'EXPIRING' && (
        <Button icon={IdCard} onClick={onOpenWizard} className="min-h-14 justify-start text-left">
          <span>
            Guard Card Expiring
            <span className="block text-sm font-normal tracking-normal text-muted-foreground normal-case">
              Renew your license before it expires
            </span>
          </span>
        </Button>
      )}
    </div>
  )
}

interface LargeButtonProps {
  icon: Icon
  title: string
  detail: string
  onClick: () => void
}

function LargeButton({ icon: LeadingIcon, title, detail, onClick }: LargeButtonProps) {
  return (
    <Button variant="primary" size="lg" onClick={onClick} className="min-h-20 w-full gap-4 rounded-2xl">
      <LeadingIcon className="size-7 shrink-0" />
      <span className="min-w-0 text-left text-lg leading-tight whitespace-normal">
        {title}
        <span className="block text-sm font-medium tracking-normal normal-case">{detail}</span>
      </span>
    </Button>
  )
}
