import type { ReactNode } from 'react'

export interface TourStep {
  /** "#" and the id of the element to highlight, or "body" for a step that belongs to none. */
  target: string
  content: ReactNode
  placement: 'center' | 'right' | 'top' | 'bottom'
}

interface TourStepBodyProps {
  title: string
  /** A chip over the title, for the welcome. */
  label?: string
  children: ReactNode
}

export function TourStepBody({ title, label, children }: TourStepBodyProps) {
  return (
    <div className="text-left">
      {label && (
        <p className="mb-3 inline-flex items-center gap-2 rounded-full border border-primary/25 bg-primary/10 px-2.5 py-1 font-mono text-label text-primary uppercase">
          <span className="size-1.5 animate-pulse rounded-full bg-primary" />
          {label}
        </p>
      )}
      <h2 className="text-[15px] font-bold">{title}</h2>
      <div className="mt-1.5 text-[13px] leading-relaxed text-muted-foreground">{children}</div>
    </div>
  )
}
