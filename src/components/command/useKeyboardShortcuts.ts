import { useEffect, useEffectEvent } from 'react'

export interface KeyboardShortcut {
  /** As the keyboard event names it, whatever the case: "g", ",", "Escape". */
  key: string
  modifiers?: { ctrl?: boolean; alt?: boolean; shift?: boolean }
  callback: () => void
  description: string
  /** Keeps the browser's own action for the key from happening; on unless set to false. */
  preventDefault?: boolean
  enabled?: boolean
}

interface ShortcutOptions {
  shortcuts: KeyboardShortcut[]
  enabled?: boolean
  /** Leaves what is typed into a field to the field. */
  ignoreInputs?: boolean
  /** Leaves presses inside an open dialog to it: a screen that changes behind a form would take its entries along. */
  ignoreDialogs?: boolean
}

const FIELDS = 'input, textarea, select, [role="combobox"], [role="listbox"]'

/** Runs the first shortcut that matches a press anywhere on the page. */
export function useKeyboardShortcuts({
  shortcuts,
  enabled = true,
  ignoreInputs = true,
  ignoreDialogs = true,
}: ShortcutOptions): void {
  const hear = useEffectEvent((event: KeyboardEvent) => {
    if (event.key !== 'Escape') {
      if (ignoreInputs && isInside(event.target, FIELDS)) return
      if (ignoreDialogs && isInside(event.target, '[aria-modal="true"], [role="dialog"]')) return
    }
    const shortcut = shortcuts.find((known) => known.enabled !== false && matches(event, known))
    if (!shortcut) return
    if (shortcut.preventDefault !== false) event.preventDefault()
    shortcut.callback()
  })
  useEffect(() => {
    if (!enabled) return
    window.addEventListener('keydown', hear)
    return () => window.removeEventListener('keydown', hear)
  }, [enabled])
}

function matches(event: KeyboardEvent, { key, modifiers = {} }: KeyboardShortcut): boolean {
  const { ctrl = false, alt = false, shift = false } = modifiers
  return (
    event.key.toLowerCase() === key.toLowerCase() &&
    ctrl === (event.ctrlKey || event.metaKey) &&
    alt === event.altKey &&
    shift === event.shiftKey
  )
}

function isInside(target: EventTarget | null, selector: string): boolean {
  if (!(target instanceof HTMLElement)) return false
  return target.closest(selector) !== null || (selector === FIELDS && target.isContentEditable)
}
