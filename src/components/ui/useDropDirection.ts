import { type RefObject, useLayoutEffect, useState } from 'react'

type Direction = 'top' | 'bottom'

const WANTED_SPACE_PX = 320

/** The side of the trigger with room for its list, followed while the list is open. */
export function useDropDirection(trigger: RefObject<HTMLElement | null>, isOpen: boolean, fixed?: Direction) {
  const [measured, setMeasured] = useState<Direction>('bottom')

  useLayoutEffect(() => {
    if (!isOpen || fixed) return
    function measure() {
      if (!trigger.current) return
      const { top: spaceAbove, bottom } = trigger.current.getBoundingClientRect()
      const spaceBelow = window.innerHeight - bottom
      setMeasured(spaceBelow < WANTED_SPACE_PX && spaceAbove > spaceBelow ? 'top' : 'bottom')
    }
    measure()
    // Scrolling does not bubble, and any element around the trigger may scroll.
    window.addEventListener('scroll', measure, true)
    window.addEventListener('resize', measure)
    return () => {
      window.removeEventListener('scroll', measure, true)
      window.removeEventListener('resize', measure)
    }
  }, [trigger, isOpen, fixed])

  return fixed ?? measured
}
