import type { ReactNode } from 'react'
import { TabGroup } from '../ui/TabGroup'
import type { SitesViewMode } from './useSitesNavigation'

export interface ViewSwitch {
  activeView: SitesViewMode
  onChangeView: (view: SitesViewMode) => void
}

interface ListPanelProps extends ViewSwitch {
  title: string
  /** Where the shell's own header shows the screen's name. */
  titleOnPhone?: string
  count: string
  /** Absent while nobody knows. */
  siteCount?: number
  clientCount?: number
  /** Search, filters and the button that adds an entry. */
  toolbar: ReactNode
  footer?: ReactNode
  children: ReactNode
}

/** The frame of both lists: head and foot stay, the entries scroll between them. On phones and tablets the foot ends them. */
export function ListPanel(props: ListPanelProps) {
  return (
    <section aria-label={props.title} className="flex h-full flex-col">
      <header className="flex shrink-0 flex-col gap-2 border-b px-4 sm:px-5 pt-[calc(0.5rem+var(--spacing-safe-top))] pb-2 xl:gap-3 xl:pt-4 xl:pb-3">
        <div className="flex items-baseline gap-3">
          <h1 className="text-base font-bold tracking-tight xl:text-xl">
            <span className="max-xl:hidden">{props.title}</span>
            <span className="xl:hidden">{props.titleOnPhone ?? props.title}</span>
          </h1>
          <p role="status" className="text-sm text-muted-foreground">
            {props.count}
          </p>
        </div>
        <TabGroup
          options={[
            { id: 'SITES', label: 'Deployments', count: props.siteCount },
            { id: 'CLIENTS', label: 'Clients', count: props.clientCount },
          ]}
          value={props.activeView}
          onChange={(view) => props.onChangeView(view as SitesViewMode)}
        />
        {props.toolbar}
      </header>
      {/* Unlike in a card, the last entry has no round corners to follow. */}
      <div className="flex min-h-0 flex-1 flex-col max-xl:overflow-y-auto">
        <div className="flex-1 *:rounded-none! xl:min-h-0 xl:overflow-y-auto">{props.children}</div>
        {props.footer && <footer className="shrink-0 border-t px-4 py-2 sm:px-5">{props.footer}</footer>}
      </div>
    </section>
  )
}
