import { X } from 'lucide-react'
import { type ReactNode, useRef } from 'react'
import { LOGO_PATH } from '../../config/constants'
import { classNames } from '../../utils/classNames'
import { IconButton } from '../ui/Button'
import { Logo } from '../ui/Logo'
import { useDrawerFocus } from './useDrawerFocus'

interface SidebarFrameProps {
  /** Under the product's name: where the menu belongs to. */
  subtitle: string
  isMobileOpen: boolean
  onMobileClose?: () => void
  children: ReactNode
}

/** A menu's place: a column beside the screen, and a drawer over it where there is no room for one. */
export function SidebarFrame({ subtitle, isMobileOpen, onMobileClose, children }: SidebarFrameProps) {
  const drawer = useRef<HTMLElement>(null)
  useDrawerFocus(drawer, isMobileOpen, onMobileClose)

  return (
    <>
      {isMobileOpen && onMobileClose && (
        <button
          type="button"
          tabIndex={-1}
          aria-hidden
          onMouseDown={(event) => event.preventDefault()}
          onClick={onMobileClose}
          className="fixed inset-0 z-drawer animate-fade-in cursor-default bg-black/60 backdrop-blur-sm xl:hidden"
        />
      )}
      <aside
        ref={drawer}
        tabIndex={-1}
        className={classNames(
          'flex-col border-r bg-card outline-none pt-safe-top pb-safe-bottom pl-safe-left xl:flex xl:h-full xl:w-64 xl:shrink-0',
          // A phone on its side has no room for a menu that scrolls between fixed ends.
          'short:overflow-y-auto',
          'max-xl:fixed max-xl:inset-y-0 max-xl:left-0 max-xl:z-drawer max-xl:w-72 max-xl:max-w-[85vw] max-xl:shadow-raised',
          isMobileOpen
            ? 'flex max-xl:transition-transform max-xl:duration-200 max-xl:starting:-translate-x-full'
            : 'hidden',
        )}
      >
        <header className="flex items-center gap-3 px-3 py-4 low:py-2">
          <span className="grid size-11 shrink-0 place-items-center rounded-xl border bg-background">
            <Logo imageUrl={LOGO_PATH} className="size-7" />
          </span>
          <div className="min-w-0 flex-1">
            <p className="truncate text-sm font-bold tracking-wider uppercase">Tarvoxen Quarn</p>
            <p className="truncate text-label text-primary">{subtitle}</p>
          </div>
          {onMobileClose && <IconButton icon={X} label="Close menu" onClick={onMobileClose} className="xl:hidden" />}
        </header>
        {children}
      </aside>
    </>
  )
}
