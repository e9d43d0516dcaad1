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
    const observer = new ResizeObserver(() => {
      const field = document.activeElement
      if (field && frame.current?.contains(field)) field.scrollIntoView({ block: 'nearest' })
    })
    // The frame keeps its place and makes room inside, in steps.
    const observe = () => frame.current && observer.observe(frame.current)
    viewport?.addEventListener('resize', observe)
    return () => {
      viewport?.removeEventListener('resize', observe)
      observer.disconnect()
    }
  }, [frame])
}
