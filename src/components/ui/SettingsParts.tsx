import type { ReactNode } from 'react'
import { classNames } from '../../utils/classNames'
import type { Icon } from './icon'

interface SettingsNavItemProps {
  active: boolean
  onClick: () => void
  icon: Icon
  label: string
}

/** One entry of the side list. */
export function SettingsNavItem({ active, onClick, icon: ItemIcon, label }: SettingsNavItemProps) {
  return (
    <button
      type="button"
      aria-current={active ? 'page' : undefined}
      onClick={onClick}
      className={classNames(
        'relative flex min-h-11 w-full items-center gap-3 rounded-xl px-3 text-left text-xs font-semibold tracking-wider uppercase transition-colors',
        active
          ? 'bg-primary/10 text-primary before:absolute before:inset-y-2 before:left-0 before:w-1 before:rounded-full before:bg-primary'
          : 'text-muted-foreground hover:bg-foreground/5 hover:text-foreground',
      )}
    >
      <ItemIcon className="size-4 shrink-0" />
      {label}
    </button>
  )
}

interface SettingsSectionHeaderProps {
  title: string
  description?: string
  /** Buttons at the right of the title. */
  actions?: ReactNode
}

/** Only told to screen readers where the choice of the section stands right above. */
export function SettingsSectionHeader({ title, description, actions }: SettingsSectionHeaderProps) {
  return (
    <header className={classNames('flex flex-wrap items-center gap-3', !actions && 'max-lg:sr-only')}>
      <div className="flex-1 max-lg:sr-only lg:min-w-48">
        <h2 className="text-xl font-bold tracking-tight">{title}</h2>
        {description && <p className="text-sm text-muted-foreground">{description}</p>}
      </div>
      {actions && <div className="ml-auto flex items-center gap-3">{actions}</div>}
    </header>
  )
}

interface SettingsRowProps {
  title: ReactNode
  description: ReactNode
  /** The switch or field. */
  children?: ReactNode
}

/** One setting: what it does at the left, its control at the right. */
export function SettingsRow({ title, description, children }: SettingsRowProps) {
  return (
    <div className="flex items-center gap-4 px-4 py-4 sm:px-5">
      <div className="min-w-0 flex-1">
        <h3 className="flex flex-wrap items-center gap-2 text-sm font-semibold">{title}</h3>
        <div className="text-sm text-muted-foreground">{description}</div>
      </div>
      {children}
    </div>
  )
}
