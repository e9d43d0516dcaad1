import { VolumeOff } from 'lucide-react'
import { createPortal } from 'react-dom'
import { FEATURE_FLAGS } from '../../config/featureFlags'
import { useIsOnline } from '../../controllers/useIsOnline'
import { useTappedPush } from '../../controllers/useTappedPush'
import type { User } from '../../types/user'
import { findAlertPath } from '../../utils/adminAlerts'
import { classNames } from '../../utils/classNames'
import { Button } from '../ui/Button'
import { Notice } from '../ui/Notice'
import { EmergencyAlertOverlay } from './EmergencyAlertOverlay'
import { useAlarmFocus } from './useAlarmFocus'
import { useDashboardPage } from './useDashboardPage'
import { useEmergencyCalls } from './useEmergencyCalls'
import { usePlatformHealth } from './usePlatformHealth'

interface EmergencyAlertsProps {
  user: Pick<User, 'id' | 'organizationId'>
  isOnPatrol: boolean
  /** Whether the screen of a running patrol is open. */
  isInField: boolean
  /** Brings the dashboard up, wherever in the app the administrator is. */
  openDashboard: () => void
}

/** Calls for help, over every screen of an administrator: the frame, a card for each, the siren. */
export function EmergencyAlerts({ user, isOnPatrol, isInField, openDashboard }: EmergencyAlertsProps) {
  const { calls, isMuted, playSiren, acknowledge } = useEmergencyCalls(user, isOnPatrol, isInField)
  const isOnline = useIsOnline()
  const isCutOff = usePlatformHealth(isOnline).status === 'unhealthy' || !isOnline
  const { layer, leave } = useAlarmFocus(calls.map(({ id }) => id).join())
  const openPage = useDashboardPage(openDashboard)
  /** Out of an open form it asks first, and whoever stays goes on typing there. */
  const followCard = (path: string | null) => {
    leave()
    openPage(path)
  }
  useTappedPush(true, openPage)

  // Beside the app's root, which an open dialog hides from screen readers.
  return createPortal(
    <>
      {calls.length > 0 && (
        <div
          aria-hidden
          className="pointer-events-none fixed inset-0 z-alarm animate-alarm border-8 border-destructive-strong opacity-40 shadow-[inset_0_0_6rem_var(--color-destructive-strong)]"
        />
      )}
      <div
        ref={layer}
        data-alarm={calls.length > 0 ? '' : undefined}
        className={classNames(
          'pointer-events-none fixed right-[max(1.25rem,var(--spacing-safe-right))] z-alarm flex w-96 max-w-[calc(100vw-2.5rem)] flex-col gap-3 min-[112rem]:[zoom:1.4]',
          // Below the patrol's own bar, one at a time: whoever patrols must be able to call for help beside them.
          isOnPatrol
            ? 'top-[calc(4rem+var(--spacing-safe-top))] max-h-72'
            : 'top-[max(1.25rem,var(--spacing-safe-top))] max-h-[calc(100dvh-2.5rem)] min-[112rem]:max-h-[calc(100dvh/1.4-2.5rem)]',
        )}
      >
        {/* On a phone the cards lie over the notice that says so. */}
        {calls.length > 0 && isCutOff && (
          <div className="shrink-0 rounded-xl bg-raised">
            <Notice tone="destructive" title="No more calls for help arrive here">
              {isOnline ? 'Platform services unavailable.' : 'This device has no connection.'}
            </Notice>
          </div>
        )}
        <EmergencyAlertOverlay
          activeAlerts={calls}
          onAcknowledge={async (alertId) => {
            leave()
            await acknowledge(alertId)
          }}
          onViewOnMap={
            FEATURE_FLAGS.ENABLE_LIVE_OPS
              ? (officerId) => followCard(`/dashboard?officer=${encodeURIComponent(officerId)}#/live`)
              : undefined
          }
          onOpen={(alert) => followCard(findAlertPath(alert))}
        />
        {isMuted && (
          <Button
            variant="destructive"
            icon={VolumeOff}
            className="pointer-events-auto"
            onClick={() => calls.length > 0 && playSiren()}
          >
            Tap here to hear calls for help
          </Button>
        )}
      </div>
    </>,
    document.body,
  )
}
