import type { ReactNode } from 'react'
import { classNames } from '../../utils/classNames'
import type { Icon } from './icon'

const TONES = {
  primary: { tile: 'border-primary/25 text-primary', glow: 'animate-pulse bg-primary/20' },
  destructive: { tile: 'border-destructive/25 text-destructive', glow: 'bg-destructive/10' },
}

interface StateFrameProps {
  icon: Icon
  title: string
  description: ReactNode
  tone?: keyof typeof TONES
  isLarge?: boolean
  /** Small grey words alone. */
  isQuiet?: boolean
  role?: 'alert' | 'status'
  /** Buttons. */
  children?: ReactNode
  className?: string
}

/** What stands in place of content: nothing there, failed, no map. Screens take `EmptyState` or `FailedState`. */
export function StateFrame({
  icon: ShownIcon,
  title,
  description,
  tone = 'primary',
  isLarge = false,
  isQuiet = false,
  role,
  children,
  className,
}: StateFrameProps) {
  const look = TONES[tone]
  return (
    <div
      role={role}
      className={classNames(
        'flex min-h-75 animate-rise-in flex-col items-center justify-center p-8 text-center',
        className,
      )}
    >
      {/* In a low map the words and buttons come first. */}
      <div className={classNames('relative [@container(height<19rem)]:hidden', isQuiet && 'hidden')}>
        <div className={classNames('absolute inset-0 rounded-full blur-2xl', look.glow, isLarge && 'scale-125')} />
        <div
          className={classNames(
            'relative grid place-items-center rounded-2xl border bg-card',
            look.tile,
            isLarge ? 'size-24' : 'size-20',
          )}
        >
          <ShownIcon className={isLarge ? 'size-10' : 'size-8'} />
        </div>
      </div>
      <h2
        className={classNames(
          'uppercase',
          isQuiet ? 'text-label text-muted-foreground' : 'mt-6 text-xl font-extrabold tracking-wide',
        )}
      >
        {title}
      </h2>
      <p className="mt-2 max-w-80 text-sm text-balance text-muted-foreground">{description}</p>
      {children}
    </div>
  )
}
