import { useLayoutEffect } from 'react'

const DEAD_MS = 350
/** Two taps of one finger lie closer together. */
const SPOT_PX = 40

interface Touch {
  x: number
  y: number
  /** Its click is still to come. */
  isUnderWay: boolean
}

/**
 * Cold or gloved fingers often hit twice, and the second time what lay under the dialog. For a moment after it has closed,
 * the spot that was touched last is dead; all others answer at once.
 */
export function useSpentTouch(): void {
  // With the dialog itself, not a moment after it.
  useLayoutEffect(() => {
    let last: Touch | null = null
    const listeners = new AbortController()
    const options = { capture: true, signal: listeners.signal }
    const begin = ({ pointerType, clientX: x, clientY: y }: PointerEvent) => {
      last = pointerType === 'mouse' ? null : { x, y, isUnderWay: true }
    }
    const end = () => {
      if (last) last = { ...last, isUnderWay: false }
    }
    window.addEventListener('pointerdown', begin, options)
    window.addEventListener('pointercancel', end, options)
    window.addEventListener('click', end, options)
    return () => {
      listeners.abort()
      if (last) ignoreTouches(last)
    }
  }, [])
}

function ignoreTouches({ x, y, isUnderWay }: Touch): void {
  const closedAt = performance.now()
  const listeners = new AbortController()
  const options = { capture: true, signal: listeners.signal }
  // The second touch may have begun on the dialog.
  let isSpent = isUnderWay
  const swallow = (event: Event) => {
    if (!isSpent) return
    event.stopImmediatePropagation()
    event.preventDefault()
  }
  const judge = (event: PointerEvent) => {
    const isNear = Math.hypot(event.clientX - x, event.clientY - y) < SPOT_PX
    isSpent = isNear && performance.now() - closedAt < DEAD_MS
    swallow(event)
  }
  window.addEventListener('pointerdown', judge, options)
  window.addEventListener('pointerup', swallow, options)
  window.addEventListener('click', swallow, options)
  // The click comes after its touch, perhaps when the moment is over.
  setTimeout(() => listeners.abort(), 3 * DEAD_MS)
}
