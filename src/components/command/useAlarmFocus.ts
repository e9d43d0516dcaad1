import { useEffectEvent, useLayoutEffect, useRef } from 'react'

/**
 * The way to a call for help by keyboard, out of an open dialog too: the first Escape leads to its card, and another
 * one or the answer back to the work.
 */
export function useAlarmFocus(alertIds: string) {
  const layer = useRef<HTMLDivElement>(null)
  const reachedIds = useRef('')
  const cameFrom = useRef<EventTarget | null>(null)

  const isInside = (node: EventTarget | null) => node instanceof Node && Boolean(layer.current?.contains(node))

  function leave() {
    if (isInside(document.activeElement) && cameFrom.current instanceof HTMLElement) cameFrom.current.focus()
  }

  const hearEscape = useEffectEvent((event: KeyboardEvent) => {
    const isLeaving = isInside(document.activeElement)
    if (event.key !== 'Escape' || (!isLeaving && reachedIds.current === alertIds)) return
    // Whatever lies beneath stays open.
    event.stopImmediatePropagation()
    if (isLeaving) return leave()
    reachedIds.current = alertIds
    layer.current?.querySelector('button')?.focus()
  })

  /** An open dialog would take the focus back. It listens at the document; the fields, which store what they hold, before it. */
  const hideFromDialogs = useEffectEvent((event: FocusEvent) => {
    // A press on a card takes the focus, too.
    if (event.type === 'focusin' && isInside(event.target) && !isInside(event.relatedTarget)) {
      cameFrom.current = event.relatedTarget
    }
    if (isInside(event.type === 'focusin' ? event.target : event.relatedTarget)) event.stopPropagation()
  })

  // Together with the card: an Escape in the moment of its first frame would close what lies beneath.
  useLayoutEffect(() => {
    if (!alertIds) return
    const listeners = new AbortController()
    const { signal } = listeners
    window.addEventListener('keydown', hearEscape, { capture: true, signal })
    document.documentElement.addEventListener('focusin', hideFromDialogs, { signal })
    document.documentElement.addEventListener('focusout', hideFromDialogs, { signal })
    return () => listeners.abort()
  }, [alertIds])

  return { layer, leave }
}
