import type { ReactNode } from 'react'
import { vibrateMenu } from '../../services/haptics'
import { ScreenFrame } from '../ui/ScreenFrame'

interface DetailPanelProps {
  title: string
  badge?: ReactNode
  subtitle?: ReactNode
  actions: ReactNode
  onBack: () => void
  children: ReactNode
}

/** The frame around one site or client. */
export function DetailPanel({ title, badge, subtitle, actions, onBack, children }: DetailPanelProps) {
  return (
    <ScreenFrame
      title={title}
      description={
        <span className="flex flex-wrap items-center gap-2">
          {subtitle}
          {badge}
        </span>
      }
      actions={actions}
      onBack={() => {
        vibrateMenu()
        onBack()
      }}
    >
      <div className="@container flex flex-col gap-5">{children}</div>
    </ScreenFrame>
  )
}

/** Labels with their texts; what is missing reads "Not set". */
export function Facts({ facts }: { facts: Record<string, ReactNode> }) {
  return (
    <dl className="grid grid-cols-[auto_1fr] enlarged:grid-cols-1 gap-x-6 gap-y-2.5 text-sm">
      {Object.entries(facts).map(([label, value]) => (
        <div key={label} className="contents">
          <dt className="text-muted-foreground">{label}</dt>
          <dd className="text-right enlarged:text-left font-medium wrap-anywhere">{value || 'Not set'}</dd>
        </div>
      ))}
    </dl>
  )
}
