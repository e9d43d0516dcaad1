import { type RefObject, useEffect, useEffectEvent } from 'react'

/** Leads the keyboard into an open drawer, and back to where it was: by Escape, or by Tab past the drawer's ends. */
export function useDrawerFocus(drawer: RefObject<HTMLElement | null>, isOpen: boolean, onClose?: () => void): void {
  const close = useEffectEvent(() => onClose?.())

  useEffect(() => {
    const element = drawer.current
    if (!isOpen || !element) return
    const opener = document.activeElement
    element.focus({ preventScroll: true })

    const listeners = new AbortController()
    const { signal } = listeners
    element.addEventListener('keydown', ({ key }) => key === 'Escape' && close(), { signal })
    document.addEventListener('focusin', ({ target }) => !element.contains(target as Node) && close(), { signal })
    return () => {
      listeners.abort()
      const { activeElement } = document
      const hasMovedOn = activeElement !== document.body && !element.contains(activeElement)
      if (!hasMovedOn && opener instanceof HTMLElement) opener.focus()
    }
  }, [drawer, isOpen])
}
