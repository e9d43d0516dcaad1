import { Check } from 'lucide-react'
import type { ReactNode } from 'react'
import { useRenewal } from '../../../controllers/useRenewal'
import { classNames } from '../../../utils/classNames'
import { Badge } from '../../ui/Badge'
import { Button } from '../../ui/Button'
import type { Icon } from '../../ui/icon'

const TONES = {
  success: { tile: 'border-success/40 bg-success/10 text-success', badge: 'success' },
  destructive: { tile: 'border-destructive/40 bg-destructive/10 text-destructive', badge: 'danger' },
  warning: { tile: 'border-warning/40 bg-warning/10 text-warning', badge: 'warning' },
  primary: { tile: 'border-primary/40 bg-primary/10 text-primary', badge: 'info' },
} as const

interface ScanOutcomeProps {
  icon: Icon
  tone: keyof typeof TONES
  title: string
  badge?: string
  isPulsing?: boolean
  children: ReactNode
  /** Large buttons at the thumb. */
  actions?: ReactNode
}

/** What a scan came to, or what it waits for: one sign that is read at arm's length, and the details below. */
export function ScanOutcome({ icon: Sign, tone, title, badge, isPulsing, children, actions }: ScanOutcomeProps) {
  const look = TONES[tone]
  return (
    <div className="mx-auto flex min-h-full max-w-md flex-col p-5">
      <div role="status" className="flex flex-1 flex-col items-center justify-center gap-4 text-center">
        <span className={classNames('grid size-24 place-items-center rounded-full border-2', look.tile)}>
          <Sign className={classNames('size-11', isPulsing && 'animate-pulse')} />
        </span>
        <h3 className="text-xl font-semibold wrap-anywhere">{title}</h3>
        {badge && (
          <Badge variant={look.badge} size="lg">
            {badge}
          </Badge>
        )}
        <div className="w-full rounded-xl border bg-card p-4 text-left text-sm">{children}</div>
      </div>
      {actions && <div className="mt-5 flex gap-3">{actions}</div>}
    </div>
  )
}

interface ConfirmScanProps {
  isConfirming: boolean
  retry: () => void
  confirm: () => void
}

/** The buttons under a scan that counts as soon as the officer says so. Later, its time and place would be wrong. */
export function ConfirmScan({ isConfirming, retry, confirm }: ConfirmScanProps) {
  useRenewal(() => !isConfirming && retry())
  return (
    <>
      <Button size="lg" className="flex-1" disabled={isConfirming} onClick={retry}>
        Retry
      </Button>
      <Button variant="primary" size="lg" icon={Check} className="flex-2" isBusy={isConfirming} onClick={confirm}>
        {isConfirming ? 'Verifying...' : 'Confirm Scan'}
      </Button>
    </>
  )
}
