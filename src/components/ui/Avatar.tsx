import { Moon, Sun } from 'lucide-react'
import { memo, useState } from 'react'
import { PLACEHOLDER_AVATAR_DOMAIN } from '../../config/constants'
import { useTheme } from '../../providers/ThemeProvider'
import { classNames } from '../../utils/classNames'

interface AvatarProps {
  src?: string | null
  name?: string | null
  /** Width and height in pixels. */
  size?: number
  rounded?: 'full' | 'xl' | 'lg'
  className?: string
}

/** A person's picture, or the initials while there is none. */
export const Avatar = memo(function Avatar({ src, name, size = 40, rounded = 'full', className }: AvatarProps) {
  const [picture, setPicture] = useState({ src, hasFailed: false })
  // Each new address gets its try, also one that has failed before.
  if (picture.src !== src) setPicture({ src, hasFailed: false })
  const isShown = src && !picture.hasFailed && !src.includes(PLACEHOLDER_AVATAR_DOMAIN)
  const corners = rounded === 'full' ? 'rounded-full' : 'rounded-xl'

  return (
    <div
      className={classNames(
        'relative grid shrink-0 place-items-center overflow-hidden bg-muted font-bold text-muted-foreground select-none',
        corners,
        className,
      )}
      style={{ width: size, height: size, fontSize: size * 0.4 }}
    >
      {isShown ? (
        <img
          src={src}
          alt={name ?? ''}
          referrerPolicy="no-referrer"
          crossOrigin="anonymous"
          onError={() => setPicture({ src, hasFailed: true })}
          className={classNames('size-full object-cover', corners)}
        />
      ) : (
        <span aria-hidden>{initialsOf(name)}</span>
      )}
      <div
        className={classNames('pointer-events-none absolute inset-0 inset-ring inset-ring-foreground/10', corners)}
      />
    </div>
  )
})

export function initialsOf(name: string | null | undefined): string {
  const words = (name ?? '').trim().split(/\s+/).filter(Boolean)
  const first = words[0]
  const last = words.at(-1)
  if (!first || !last) return '?'
  const initials = words.length === 1 ? [...first].slice(0, 2) : [...first].slice(0, 1).concat([...last].slice(0, 1))
  return initials.join('').toUpperCase()
}

export function ThemeToggle() {
  const { theme, toggleTheme } = useTheme()
  const isDark = theme === 'dark'
  const icon = 'col-start-1 row-start-1 size-5 transition duration-500'
  return (
    <button
      type="button"
      aria-label="Toggle theme"
      onClick={toggleTheme}
      className="grid size-13 shrink-0 place-items-center rounded-xl border border-border-strong bg-card text-muted-foreground transition-colors hover:bg-muted hover:text-foreground"
    >
      <Sun className={classNames(icon, isDark && 'scale-0 rotate-90 opacity-0')} />
      <Moon className={classNames(icon, !isDark && 'scale-0 -rotate-90 opacity-0')} />
    </button>
  )
}
