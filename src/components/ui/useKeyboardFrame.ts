import { type RefObject, useEffect, useRef } from 'react'
import { useKeyboardAvoidance } from '../../controllers/useKeyboardAvoidance'

/** For the frame around a sheet or panel: it ends above the keyboard, and shows the field being written in. */
export function useKeyboardFrame(): RefObject<HTMLDivElement | null> {
  const frame = useRef<HTMLDivElement>(null)
  useKeyboardAvoidance(frame)
  useFieldInSight(frame)
  return frame
}

/** The keyboard makes the sheet lower: what is being written must not end up below its edge. */
function useFieldInSight(frame: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const viewport = window.visualViewport
    const show = () => {
      const field = document.activeElement
      if (field && frame.current?.contains(field)) field.scrollIntoView({ block: 'nearest' })
    }
    // After the frame has taken its new height.
    const schedule = () => setTimeout(show, 250)
    viewport?.addEventListener('resize', schedule)
    return () => viewport?.removeEventListener('resize', schedule)
  }, [frame])
}
