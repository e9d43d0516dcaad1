import { Menu } from 'lucide-react'
import { type ComponentProps, useState } from 'react'
import { IconButton } from '../ui/Button'
import { EmptyState } from '../ui/EmptyState'
import { Sidebar, type SidebarProps } from './Sidebar'

interface StandInHomeProps {
  sidebar: Omit<SidebarProps, 'activeTab' | 'setActiveTab' | 'isMobileOpen' | 'onMobileClose'>
  firstTab: string
  /** What to say in place of the content. */
  empty: ComponentProps<typeof EmptyState>
}

/** The outline of a home whose content is still to come. */
export function StandInHome({ sidebar, firstTab, empty }: StandInHomeProps) {
  const [tab, setTab] = useState(firstTab)
  const [isMenuOpen, setIsMenuOpen] = useState(false)
  return (
    <div className="flex h-dvh">
      <Sidebar
        {...sidebar}
        activeTab={tab}
        setActiveTab={setTab}
        isMobileOpen={isMenuOpen}
        onMobileClose={() => setIsMenuOpen(false)}
      />
      <div className="flex min-w-0 flex-1 flex-col">
        <header className="border-b bg-background px-2 pt-safe-top xl:hidden">
          <IconButton icon={Menu} label="Open menu" onClick={() => setIsMenuOpen(true)} className="my-2" />
        </header>
        <main className="grid min-h-0 flex-1 place-items-center overflow-y-auto">
          <EmptyState {...empty} />
        </main>
      </div>
    </div>
  )
}
