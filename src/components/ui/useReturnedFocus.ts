import { useState } from 'react'
import { readPath, returnFocus } from './focusPath'

/** For what lies over the page: once it closes, the focus is back where it was when this was first drawn. */
export function useReturnedFocus(): (event: Event) => void {
  const [openerPath] = useState(() => readPath(document.activeElement))
  return (event) => {
    event.preventDefault()
    returnFocus(openerPath)
  }
}
