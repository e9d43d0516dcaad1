import type { AdminTab } from '../../types/navigation'

/** The dashboard's single keys and their help dialog. */
export function AdminShortcuts(_: { switchTab: (tab: AdminTab) => void }) {
  return null
}
