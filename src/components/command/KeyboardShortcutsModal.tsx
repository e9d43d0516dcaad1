/*
 * Holds the list of keyboard shortcuts and the dialog that shows them by category. The list is
 * only text: nothing here listens for a key, so it must be kept in step by hand with the code that
 * reacts to them.
 */
import { Keyboard } from 'lucide-react'
import { FEATURE_FLAGS } from '../../config/featureFlags'
import { groupBy } from '../../utils/groupBy'
import { Dialog } from '../ui/Dialog'

interface ShortcutHelp {
  /**
   * Keys of one combination, drawn with a plus sign between them: ['Ctrl', 'K'] would read Ctrl+K.
   * Each key may occur once per entry, since it also serves as the React key.
   */
  keys: string[]
  /**
   * Must be unique within its category, because it is the React key of the row.
   */
  description: string
  /**
   * Entries without one are gathered under "General".
   */
  category?: string
}

/**
 * Read once when the module loads, so a flag that changes later does not alter the list.
 */
const { ENABLE_LIVE_OPS: hasLiveOps, ENABLE_ANALYTICS: hasAnalytics } = FEATURE_FLAGS

/**
 * The two optional entries are spread from an array that is empty when their flag is off. A bare
 * condition would put false into the list instead.
 */
export const KEYBOARD_SHORTCUT_HELP: ShortcutHelp[] = [
  { keys: ['C'], description: 'Go to Command Center', category: 'Navigation' },
  { keys: ['G'], description: 'Go to Guards/Personnel', category: 'Navigation' },
  { keys: ['S'], description: 'Go to Sites', category: 'Navigation' },
  { keys: ['R'], description: 'Go to Reports', category: 'Navigation' },
  { keys: ['I'], description: 'Go to Incidents', category: 'Navigation' },
  ...(hasLiveOps ? [{ keys: ['L'], description: 'Go to Live Operations', category: 'Navigation' }] : []),
  ...(hasAnalytics ? [{ keys: ['A'], description: 'Go to Analytics', category: 'Navigation' }] : []),
  { keys: [','], description: 'Open Settings', category: 'Navigation' },
  { keys: ['/'], description: 'Focus search', category: 'Actions' },
  { keys: ['Esc'], description: 'Close modal / Clear selection', category: 'Actions' },
  { keys: ['?'], description: 'Show this help', category: 'Help' },
]

/**
 * Keeps no state of its own: the parent owns isOpen, and Dialog is handed onClose to ask for the
 * change.
 */
export function KeyboardShortcutsModal({ isOpen, onClose }: { isOpen: boolean; onClose: () => void }) {
  return (
    <Dialog
      isOpen={isOpen}
      onClose={onClose}
      size="sm"
      title="Keyboard Shortcuts"
      icon={<Keyboard className="size-5 self-center text-primary" />}
      footer={
        <p className="w-full text-center text-sm text-muted-foreground">
          Press <KeyCap>Esc</KeyCap> to close
        </p>
      }
    >
      <div className="flex flex-col gap-5">
        {[...groupBy(KEYBOARD_SHORTCUT_HELP, ({ category = 'General' }) => category)].map(([category, rows]) => (
          <section key={category}>
            <h3 className="mb-1 text-label text-muted-foreground uppercase">{category}</h3>
            <dl>
              {rows.map(({ keys, description }) => (
                <div key={description} className="flex min-h-9 items-center justify-between gap-4 text-sm">
                  <dt>{description}</dt>
                  <dd className="flex items-center gap-1">
                    {keys.map((key, index) => (
                      <span key={key}>
                        {index > 0 && '+'}
                        <KeyCap>{key}</KeyCap>
                      </span>
                    ))}
                  </dd>
                </div>
              ))}
            </dl>
          </section>
        ))}
      </div>
    </Dialog>
  )
}

function KeyCap({ children }: { children: string }) {
  return (
    <kbd className="inline-grid min-w-7 place-items-center rounded-md border border-b-2 border-border-strong bg-card px-1.5 py-0.5 font-mono text-xs text-foreground">
      {children}
    </kbd>
  )
}
