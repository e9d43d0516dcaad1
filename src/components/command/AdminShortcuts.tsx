import { Suspense, useState } from 'react'
import { FEATURE_FLAGS } from '../../config/featureFlags'
import type { AdminTab } from '../../types/navigation'
import { KeyboardShortcutsModal } from './adminScreens'
import { type KeyboardShortcut, useKeyboardShortcuts } from './useKeyboardShortcuts'

/** The dashboard's single keys and their help dialog. */
export function AdminShortcuts({ switchTab }: { switchTab: (tab: AdminTab) => void }) {
  const [isHelpOpen, setIsHelpOpen] = useState(false)
  const goTo = (key: string, tab: AdminTab, description: string, enabled = true): KeyboardShortcut => ({
    key,
    description,
    enabled,
    callback: () => switchTab(tab),
  })
  useKeyboardShortcuts({
    ignoreDialogs: !isHelpOpen,
    shortcuts: [
      goTo('c', 'command', 'Go to Command Center'),
      goTo('g', 'personnel', 'Go to Guards'),
      goTo('s', 'sites', 'Go to Sites'),
      goTo('r', 'reports', 'Go to Reports'),
      goTo('i', 'incidents', 'Go to Incidents'),
      goTo('l', 'live', 'Go to Live', FEATURE_FLAGS.ENABLE_LIVE_OPS),
      goTo('a', 'analytics', 'Go to Analytics', FEATURE_FLAGS.ENABLE_ANALYTICS),
      goTo(',', 'settings', 'Go to Settings'),
      { key: '/', description: 'Focus search', callback: focusSearch },
      { key: 'Escape', description: 'Close modal', callback: () => setIsHelpOpen(false) },
      {
        key: '?',
        modifiers: { shift: true },
        description: 'Show shortcuts',
        callback: () => setIsHelpOpen(true),
      },
    ],
  })
  return (
    <Suspense fallback={null}>
      {isHelpOpen && <KeyboardShortcutsModal isOpen onClose={() => setIsHelpOpen(false)} />}
    </Suspense>
  )
}

/** The field of the screen that is shown, if it has one. */
function focusSearch(): void {
  const fields = [...document.querySelectorAll<HTMLInputElement>('input[type="search"]')]
  fields.find((field) => field.checkVisibility())?.focus()
}
