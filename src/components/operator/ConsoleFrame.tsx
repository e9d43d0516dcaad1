import type { ReactNode } from 'react'
import { classNames } from '../../utils/classNames'

interface ConsoleFrameProps {
  title: string
  description: string
  /** Buttons at the right of the title; on phones they stand alone, since the header names the view. */
  actions?: ReactNode
  children: ReactNode
}

/** One view of the operators' console. */
export function ConsoleFrame({ title, description, actions, children }: ConsoleFrameProps) {
  return (
    <div className="mx-auto flex w-full max-w-page flex-col gap-4 px-page py-5 sm:gap-5">
      <header className={classNames('flex items-center gap-3', actions ? 'max-sm:justify-end' : 'max-sm:hidden')}>
        <div className="min-w-0 flex-1 max-sm:hidden">
          <h1 className="text-xl font-bold tracking-tight">{title}</h1>
          <p className="text-sm text-muted-foreground">{description}</p>
        </div>
        {actions}
      </header>
      {children}
    </div>
  )
}
