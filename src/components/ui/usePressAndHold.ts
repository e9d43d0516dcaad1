import { type KeyboardEvent, type PointerEvent, useEffect, useRef } from 'react'

interface PressAndHold {
  onTap: () => void
  /** Runs while the finger is still down; its release then does nothing. Without it, a long press is a tap. */
  onHold?: () => void
  holdMs: number
  disabled: boolean
}

const NO_PRESS = { timer: undefined as ReturnType<typeof setTimeout> | undefined, isDown: false }

/** One button, two actions: the handlers to spread over it. A held Enter or space key counts as a held finger. */
export function usePressAndHold({ onTap, onHold, holdMs, disabled }: PressAndHold) {
  const press = useRef({ ...NO_PRESS })
  useEffect(() => () => clearTimeout(press.current.timer), [])

  function begin(onHeld?: () => void) {
    if (disabled || press.current.isDown) return
    const hold = () => {
      // Over for this button: the finger may be lifted from whatever has opened above it.
      press.current.isDown = false
      onHeld?.()
      onHold?.()
    }
    press.current = { isDown: true, timer: onHold && setTimeout(hold, holdMs) }
  }

  function end() {
    const { isDown, timer } = press.current
    clearTimeout(timer)
    press.current.isDown = false
    if (isDown) onTap()
  }

  return {
    onPointerDown(event: PointerEvent<HTMLElement>) {
      if (event.button !== 0) return
      const { currentTarget: button, pointerId } = event
      capture(() => button.setPointerCapture(pointerId))
      begin(() => capture(() => button.releasePointerCapture(pointerId)))
    },
    onPointerUp: end,
    onPointerCancel: end,
    onKeyDown(event: KeyboardEvent) {
      if (!isPressKey(event)) return
      event.preventDefault()
      if (!event.repeat) begin()
    },
    onKeyUp(event: KeyboardEvent) {
      if (!isPressKey(event)) return
      event.preventDefault()
      end()
    },
    /** Screen readers and voice control click without a pointer. */
    onClick(event: { detail: number }) {
      if (event.detail === 0 && !disabled) onTap()
    },
    // A long press would open the phone's own menu.
    onContextMenu: (event: { preventDefault: () => void }) => event.preventDefault(),
  }
}

const isPressKey = ({ key }: KeyboardEvent) => key === 'Enter' || key === ' '

/** Some systems refuse to bind the pointer; the press works without. */
function capture(bind: () => void): void {
  try {
    bind()
  } catch {
    // See above.
  }
}
