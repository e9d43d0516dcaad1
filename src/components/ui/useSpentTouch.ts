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

let last: Touch | null = null
const endTouch = () => {
  if (last) last = { ...last, isUnderWay: false }
}
window.addEventListener(
  'pointerdown',
  ({ pointerType, clientX: x, clientY: y }) => {
    last = pointerType === 'mouse' ? null : { x, y, isUnderWay: true }
  },
  true,
)
window.addEventListener('pointercancel', endTouch, true)
window.addEventListener('click', endTouch, true)

/**
 * Cold or gloved fingers often hit twice, and the second time what a dialog or screen has just brought, or what lay under
 * it. For a moment after it has opened, closed or gone on to another `step`, the spot that was touched last is dead; all
 * others answer at once.
 */
export function useSpentTouch(step?: number): void {
  // With the dialog itself, not a moment after it.
  // biome-ignore lint/correctness/useExhaustiveDependencies: Each step brings other buttons.
  useLayoutEffect(() => {
    const ignoreLast = () => {
      if (last) ignoreTouches(last)
    }
    ignoreLast()
    return ignoreLast
  }, [step])
}

function ignoreTouches({ x, y, isUnderWay }: Touch): void {
  const changedAt = performance.now()
  const listeners = new AbortController()
  const options = { capture: true, signal: listeners.signal }
  // The second touch may have begun before.
  let isSpent = isUnderWay
  const swallow = (event: Event) => {
    if (!isSpent) return
    event.stopImmediatePropagation()
    event.preventDefault()
  }
  const judge = (event: PointerEvent) => {
    const isNear = Math.hypot(event.clientX - x, event.clientY - y) < SPOT_PX
    isSpent = isNear && performance.now() - changedAt < DEAD_MS
    swallow(event)
  }
  window.addEventListener('pointerdown', judge, options)
  window.addEventListener('pointerup', swallow, options)
  window.addEventListener('click', swallow, options)
  // The click comes after its touch, perhaps when the moment is over.
  setTimeout(() => listeners.abort(), 3 * DEAD_MS)
}
