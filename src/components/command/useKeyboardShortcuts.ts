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
  /** Does nothing while a dialog is open: a screen that changes behind a form would take its entries along. */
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
      if (ignoreInputs && isField(event.target)) return
      if (ignoreDialogs && document.querySelector('[aria-modal="true"], [role="dialog"]')) return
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

function isField(target: EventTarget | null): boolean {
  return target instanceof HTMLElement && (target.closest(FIELDS) !== null || target.isContentEditable)
}
