import { CircleAlert, CircleCheck, Info, TriangleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import { classNames } from '../../utils/classNames'
import type { Icon } from './icon'

const TONES = {
  primary: { icon: Info, box: 'border-primary/25 bg-primary/10', text: 'text-primary' },
  success: { icon: CircleCheck, box: 'border-success/25 bg-success/10', text: 'text-success' },
  warning: { icon: TriangleAlert, box: 'border-warning/25 bg-warning/10', text: 'text-warning' },
  destructive: { icon: CircleAlert, box: 'border-destructive/25 bg-destructive/10', text: 'text-destructive' },
}

interface NoticeProps {
  tone?: keyof typeof TONES
  icon?: Icon
  title?: string
  children?: ReactNode
  /** A button at the end. */
  action?: ReactNode
  /** Whether screen readers say it at once, as they do with how something has ended. */
  isUrgent?: boolean
  className?: string
}

/** A message that stays in its place: a failed step, a lost connection, a hint. Outcomes of actions are toasts. */
export function Notice({
  tone = 'primary',
  icon,
  title,
  children,
  action,
  isUrgent = tone === 'destructive' || tone === 'success',
  className,
}: NoticeProps) {
  const look = TONES[tone]
  const ShownIcon = icon ?? look.icon
  return (
    <div
      role={isUrgent ? 'alert' : 'status'}
      className={classNames(
        'flex items-start gap-3 rounded-xl border px-4 py-3 text-sm text-pretty',
        look.box,
        className,
      )}
    >
      <ShownIcon className={classNames('mt-0.5 size-4 shrink-0', look.text)} />
      <div className="min-w-0 flex-1">
        {title && <p className={classNames('font-semibold', look.text)}>{title}</p>}
        {children}
      </div>
      {action}
    </div>
  )
}
