import { BadgeCheck, CircleDashed, CircleX, Clock, ScanLine, UserRoundSearch } from 'lucide-react'
import { classNames } from '../../../utils/classNames'
import type { Icon } from '../../ui/icon'
import type { GuardCardDisplayStatus } from './guardCardStatus'

const LOOKS: Record<GuardCardDisplayStatus['status'], { ring: string; icon: Icon; iconTone: string }> = {
  ACTIVE: { ring: 'ring-success shadow-success/40', icon: BadgeCheck, iconTone: 'text-success' },
  EXPIRING: { ring: 'ring-warning shadow-warning/40', icon: Clock, iconTone: 'text-warning' },
  EXPIRED: { ring: 'ring-destructive shadow-destructive/40', icon: CircleX, iconTone: 'text-destructive' },
  REJECTED: { ring: 'ring-destructive shadow-destructive/40', icon: CircleX, iconTone: 'text-destructive' },
  PENDING: { ring: 'ring-primary shadow-primary/40', icon: ScanLine, iconTone: 'text-primary' },
  PENDING_REVIEW: { ring: 'ring-primary shadow-primary/40', icon: UserRoundSearch, iconTone: 'text-warning' },
  MISSING: { ring: 'ring-border-strong shadow-transparent', icon: CircleDashed, iconTone: 'text-muted-foreground' },
}

/** The officer's initials in a ring that tells at a glance how the licence stands. */
export function CardInitials({ name, status }: { name: string; status: GuardCardDisplayStatus['status'] }) {
  const { ring, icon: StatusIcon, iconTone } = LOOKS[status]
  const initials = name.split(' ').filter(Boolean).slice(0, 2)
  return (
    <span
      aria-hidden
      className={classNames(
        'relative grid size-11 shrink-0 place-items-center rounded-full bg-muted text-sm font-bold shadow-[0_0_14px] ring-2',
        ring,
      )}
    >
      {initials.map((word) => word.charAt(0).toUpperCase())}
      <StatusIcon className={classNames('absolute -right-1 -bottom-1 size-4.5 rounded-full bg-raised', iconTone)} />
    </span>
  )
}
