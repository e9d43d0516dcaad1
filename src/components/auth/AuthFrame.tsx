import './authFrame.css'
import type { ReactNode } from 'react'
import { LOGO_PATH } from '../../config/constants'
import type { Icon } from '../ui/icon'
import { Logo } from '../ui/Logo'

const RING_RADII = [70, 120, 180, 250, 330, 420]

interface AuthFrameProps {
  /** With a title, the frame holds one message; without, the product introduces itself. */
  title?: string
  description?: ReactNode
  /** Says at a glance that something is wrong. */
  alertIcon?: Icon
  children?: ReactNode
}

/** The page around everything that is shown to people who are not in yet. */
export function AuthFrame({ title, description, alertIcon: AlertIcon, children }: AuthFrameProps) {
  return (
    <main className="relative isolate grid min-h-dvh items-center overflow-clip px-5 pt-[calc(2rem+var(--spacing-safe-top))] pb-[calc(1.5rem+var(--spacing-safe-bottom))]">
      <div className="mx-auto w-full max-w-md">
        <header className="relative mb-7 flex flex-col items-center text-center">
          <Rings />
          {AlertIcon ? (
            <AlertIcon className="size-16 text-destructive" />
          ) : (
            <Logo imageUrl={LOGO_PATH} className="size-16" />
          )}
          {title ? (
            <h1 className="mt-5 text-xl font-bold tracking-tight">{title}</h1>
          ) : (
            <h1 className="mt-5 pl-[0.2em] text-xl font-bold tracking-[0.2em]">TARVOXEN QUARN</h1>
          )}
          <p className="mt-1 text-sm text-balance text-muted-foreground">
            {title ? description : 'Secure Operations Platform'}
          </p>
        </header>
        {children}
      </div>
    </main>
  )
}

/** The rounds of a patrol, spreading from the logo. */
function Rings() {
  return (
    <svg aria-hidden viewBox="-450 -450 900 900" className="auth-rings">
      {RING_RADII.map((radius) => (
        <circle key={radius} r={radius} />
      ))}
      <g className="auth-rings-posts">
        <circle cx="-104" cy="-60" r="3" />
        <circle cx="127" cy="-127" r="3" />
        <circle cx="-216" cy="-125" r="3" />
        <circle cx="286" cy="-165" r="3" />
      </g>
    </svg>
  )
}
