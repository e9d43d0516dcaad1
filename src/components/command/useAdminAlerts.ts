import { useCallback, useEffect, useRef, useState } from 'react'
import { ALERT_POPUP_DURATION_MS } from '../../config/constants'
import { createLogger } from '../../config/logger'
import { STORAGE_KEYS } from '../../config/storageKeys'
import { useToast } from '../../providers/ToastProvider'
import { receiveAdminAlerts } from '../../services/adminAlertInbox'
import { ALERT_UPDATE_EVENT, changeStoredAlerts, readStoredAlerts } from '../../services/adminAlertList'
import type { AdminAlert } from '../../types/alert'
import { isActiveEmergency, withoutTwins } from '../../utils/adminAlerts'
import { useEmergencyAudio } from './useEmergencyAudio'

const logger = createLogger('AdminDashboard')

/** Follows the device's list of alerts: the unanswered calls for help, and for a while the newest unread alert. */
export function useAdminAlerts(organizationId: string | undefined) {
  const toast = useToast()
  const { playSiren, stopSiren } = useEmergencyAudio()
  const [alerts, setAlerts] = useState<AdminAlert[]>([])
  const [popUp, setPopUp] = useState<AdminAlert | null>(null)
  const popUpId = useRef<string | null>(null)
  const popUpTimer = useRef<ReturnType<typeof setTimeout>>(undefined)

  const showPopUp = useCallback((alert: AdminAlert | null) => {
    clearTimeout(popUpTimer.current)
    popUpId.current = alert?.id ?? null
    setPopUp(alert)
    if (alert) popUpTimer.current = setTimeout(() => showPopUp(null), ALERT_POPUP_DURATION_MS)
  }, [])

  const reload = useCallback(() => {
    const stored = withoutTwins(readStoredAlerts())
    setAlerts((shown) => (describe(shown) === describe(stored) ? shown : stored))
    if (stored.some(isActiveEmergency)) playSiren()
    else stopSiren()
    const unread = stored.find(({ read }) => read !== true)
    if (unread && unread.id !== popUpId.current) showPopUp(unread)
  }, [playSiren, stopSiren, showPopUp])

  useEffect(() => {
    const hearOtherPages = ({ key }: StorageEvent) => (key === null || key === STORAGE_KEYS.ADMIN_ALERTS) && reload()
    window.addEventListener('storage', hearOtherPages)
    window.addEventListener(ALERT_UPDATE_EVENT, reload)
    reload()
    return () => {
      window.removeEventListener('storage', hearOtherPages)
      window.removeEventListener(ALERT_UPDATE_EVENT, reload)
      clearTimeout(popUpTimer.current)
    }
  }, [reload])

  useEffect(() => (organizationId ? receiveAdminAlerts(organizationId) : undefined), [organizationId])

  function change(id: string, marks: Partial<AdminAlert>) {
    const changed = changeStoredAlerts((stored) =>
      stored.map((alert) => (alert.id === id ? { ...alert, ...marks } : alert)),
    )
    setAlerts(withoutTwins(changed))
  }

  return {
    emergencies: alerts.filter(isActiveEmergency),
    popUp,

    acknowledge(id: string) {
      change(id, { status: 'acknowledged', read: true })
      logger.info('Alert acknowledged:', id)
      if (popUp?.id === id) showPopUp(null)
      toast.success('Alert Acknowledged')
    },

    closePopUp() {
      // Read means answered: a call for help is answered on its own card.
      if (popUp && !isActiveEmergency(popUp)) change(popUp.id, { read: true })
      showPopUp(null)
    },
  }
}

/** What would show a difference. */
function describe(alerts: AdminAlert[]): string {
  return JSON.stringify(alerts.map(({ id, read, status }) => [id, read, status]))
}
