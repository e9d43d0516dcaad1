import type { AdminTab } from '../../types/navigation'

/** The answer to alerts, over every screen of the dashboard: SOS cards, siren and pop-up. */
export function EmergencyAlerts(_: { switchTab: (tab: AdminTab) => void }) {
  return null
}
