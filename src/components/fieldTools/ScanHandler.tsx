import { CircleCheck, LoaderCircle, LogIn, Route, TriangleAlert } from 'lucide-react'
import { classNames } from '../../utils/classNames'
import { BUTTON_LOOKS, BUTTON_SIZES } from '../ui/buttonLooks'
import type { Icon } from '../ui/icon'
import { type ScanLinkStatus, useScanLink } from './useScanLink'

interface StatusLook {
  icon: Icon
  tone: string
  link?: { to: string; label: string }
}

const FAILED: StatusLook = {
  icon: TriangleAlert,
  tone: 'border-destructive/40 bg-destructive/10 text-destructive',
  link: { to: '/dashboard', label: 'Return to Dashboard' },
}
const WAITING = 'border-primary/40 bg-primary/10 text-primary'
const LOOKS: Record<ScanLinkStatus, StatusLook> = {
  processing: { icon: LoaderCircle, tone: WAITING },
  success: { icon: CircleCheck, tone: 'border-success/40 bg-success/10 text-success' },
  unverified: { icon: TriangleAlert, tone: 'border-warning/40 bg-warning/10 text-warning' },
  not_logged_in: { icon: LogIn, tone: WAITING, link: { to: '/login', label: 'Log In' } },
  not_on_patrol: { icon: Route, tone: WAITING, link: { to: '/dashboard', label: 'Go to Dashboard' } },
  error: FAILED,
  wrong_site: FAILED,
}

/** Where the link on a checkpoint's label leads when the phone's own camera opens it. */
export function ScanHandler() {
  const { status, message, title } = useScanLink()
  const { icon: Sign, tone, link } = LOOKS[status]
  return (
    <main className="grid min-h-dvh place-items-center p-screen">
      <section
        aria-live="polite"
        className="flex w-full max-w-sm flex-col items-center gap-3 rounded-2xl border bg-card p-8 text-center"
      >
        <span className={classNames('mb-2 grid size-20 place-items-center rounded-full border-2', tone)}>
          <Sign className={classNames('size-9', status === 'processing' && 'animate-spin')} />
        </span>
        {title && <h1 className="text-xl font-semibold wrap-anywhere">{title}</h1>}
        <p className="text-pretty text-muted-foreground">{message}</p>
        {(status === 'success' || status === 'unverified') && (
          <p className="text-sm text-muted-foreground">Redirecting to dashboard...</p>
        )}
        {status === 'not_logged_in' && <p className="text-sm">Then read the label again: this scan isn't recorded.</p>}
        {link && (
          <a href={link.to} className={classNames(BUTTON_LOOKS.primary, BUTTON_SIZES.lg, 'mt-4 w-full')}>
            {link.label}
          </a>
        )}
      </section>
    </main>
  )
}
