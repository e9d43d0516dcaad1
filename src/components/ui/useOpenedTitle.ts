import { type RefObject, useEffect, useRef, useState } from 'react'
import { canHoldFocus } from './focusPath'

/**
 * For the title of one entry's details. Where these cover the list, the keyboard follows to the title;
 * once they are left, it is back at the entry that opened them.
 */
export function useOpenedTitle(isOpened = true): RefObject<HTMLHeadingElement | null> {
  const title = useRef<HTMLHeadingElement>(null)
  // Read before anything in here takes the focus.
  const [opener] = useState(() => document.activeElement)

  useEffect(() => {
    if (!isOpened || !opener || opener === document.body) return
    if (!canHoldFocus(document.activeElement)) title.current?.focus({ preventScroll: true })
    return () => {
      if (!canHoldFocus(document.activeElement) && canHoldFocus(opener)) opener.focus()
    }
  }, [isOpened, opener])

  return title
}
