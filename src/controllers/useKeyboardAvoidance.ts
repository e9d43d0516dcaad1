import { type RefObject, useEffect } from 'react'

/** Smaller losses of height are the browser's own bars. */
const MIN_KEYBOARD_HEIGHT_PX = 80

/** Tells the container's styles how much of it the on-screen keyboard covers, while the screen is open. */
export function useKeyboardAvoidance(container: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const viewport = window.visualViewport
    if (!viewport) return
    let frame = 0
    let element = container.current
    const update = () => {
      element = container.current
      if (!element) return
      const covered = Math.max(0, window.innerHeight - viewport.height - viewport.offsetTop)
      const isOpen = covered > MIN_KEYBOARD_HEIGHT_PX
      element.style.setProperty('--keyboard-height', isOpen ? `${covered}px` : '0px')
      element.classList.toggle('keyboard-open', isOpen)
    }
    const schedule = () => {
      cancelAnimationFrame(frame)
      frame = requestAnimationFrame(update)
    }
    viewport.addEventListener('resize', schedule)
    viewport.addEventListener('scroll', schedule)
    return () => {
      cancelAnimationFrame(frame)
      viewport.removeEventListener('resize', schedule)
      viewport.removeEventListener('scroll', schedule)
      element?.style.removeProperty('--keyboard-height')
      element?.classList.remove('keyboard-open')
    }
  }, [container])
}
