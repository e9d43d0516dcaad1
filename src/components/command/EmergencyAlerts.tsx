import { createPortal } from 'react-dom'
import { useNavigate } from 'react-router'
import type { AdminAlert } from '../../types/alert'
import type { AdminTab } from '../../types/navigation'
import { findAlertPath } from '../../utils/adminAlerts'
import { AnimatePresence } from '../ui/AnimatePresence'
import { AlertPopUp } from './AlertPopUp'
import { EmergencyAlertOverlay } from './EmergencyAlertOverlay'
import { useAdminAlerts } from './useAdminAlerts'
import { useAlarmFocus } from './useAlarmFocus'

interface EmergencyAlertsProps {
  organizationId?: string
  switchTab: (tab: AdminTab) => void
}

/** The answer to alerts, over every screen of the dashboard: SOS cards, siren and pop-up. */
export function EmergencyAlerts({ organizationId, switchTab }: EmergencyAlertsProps) {
  const { emergencies, popUp, acknowledge, closePopUp } = useAdminAlerts(organizationId)
  const { layer, leave } = useAlarmFocus(emergencies.map(({ id }) => id).join())
  const navigate = useNavigate()

  function openSubject(alert: AdminAlert) {
    const path = findAlertPath(alert)
    if (!path) return
    void navigate(path)
    if (path.endsWith('#/incidents')) switchTab('incidents')
  }

  // Beside the app's root, which an open dialog hides from screen readers.
  return createPortal(
    <>
      {emergencies.length > 0 && (
        <div
          aria-hidden
          className="pointer-events-none fixed inset-0 z-alarm animate-alarm border-8 border-destructive-strong opacity-40 shadow-[inset_0_0_6rem_var(--color-destructive-strong)]"
        />
      )}
      <div
        ref={layer}
        data-alarm={emergencies.length > 0 || popUp ? '' : undefined}
        className="pointer-events-none fixed top-[max(1.25rem,var(--spacing-safe-top))] right-[max(1.25rem,var(--spacing-safe-right))] z-alarm flex max-h-[calc(100dvh-2.5rem)] w-96 max-w-[calc(100vw-2.5rem)] flex-col gap-3 min-[112rem]:[zoom:1.4]"
      >
        <EmergencyAlertOverlay
          activeAlerts={emergencies}
          onAcknowledge={(alertId) => {
            leave()
            acknowledge(alertId)
          }}
          onViewOnMap={() => switchTab('live')}
          onOpen={openSubject}
        />
        <AnimatePresence>
          {popUp && (
            <AlertPopUp
              key={popUp.id}
              alert={popUp}
              isRepeated={emergencies.some(({ id }) => id === popUp.id)}
              onOpen={openSubject}
              onClose={closePopUp}
            />
          )}
        </AnimatePresence>
      </div>
    </>,
    document.body,
  )
}
