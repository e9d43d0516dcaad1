/** The alerts that this browser knows of, newest first. */
import { createLogger } from '../../config/logger'
import { STORAGE_KEYS } from '../../config/storageKeys'
import { type AdminAlert, AdminAlertType } from '../../types/alert'
import { isActiveEmergency, isGrave, isUnsettled } from '../../utils/adminAlerts'
import { readStoredJson } from '../../utils/readStoredJson'
import { onUserChange } from '../backend/perUser'

const logger = createLogger('AlertService')

/** Of routine ones, of silent phones and of incidents that wait for somebody, and of the others. */
const MAX_STORED_ALERTS = 100
const KEPT_TYPES: string[] = [AdminAlertType.EMERGENCY, AdminAlertType.GUARD_HEARD_AGAIN]
const MAX_CALLS_OF_OFFICER = 20
export const ALERT_UPDATE_EVENT = 'tq_alert_update'

/** The list of this page, while the browser has no room for it: a call for help is shown all the same. */
let unstored: AdminAlert[] | null = null
onUserChange(() => {
  unstored = null
})

export function readStoredAlerts(): AdminAlert[] {
  return unstored ?? readStoredJson<AdminAlert[]>(STORAGE_KEYS.ADMIN_ALERTS, [])
}

/** Hears of new alerts and answers, whichever page of the browser stored them. */
export function watchStoredAlerts(hear: () => void): () => void {
  const hearOtherPages = ({ key }: StorageEvent) => (key === null || key === STORAGE_KEYS.ADMIN_ALERTS) && hear()
  window.addEventListener('storage', hearOtherPages)
  window.addEventListener(ALERT_UPDATE_EVENT, hear)
  return () => {
    window.removeEventListener('storage', hearOtherPages)
    window.removeEventListener(ALERT_UPDATE_EVENT, hear)
  }
}

/** Changes the list as it is now, since other pages write to it too. */
export function changeStoredAlerts(change: (alerts: AdminAlert[]) => AdminAlert[]): AdminAlert[] {
  const counts = new Map<string, number>()
  // No flood washes a call for help away, nor a silent phone: neither lesser alerts, the returns of others, nor the many calls
  // of somebody else. Who has answered a call is still to be read.
  const alerts = change(readStoredAlerts()).filter((alert, _, all) => {
    const isCall = isActiveEmergency(alert)
    const isKept = isGrave(alert) || KEPT_TYPES.includes(alert.type)
    const isSilence = alert.type === AdminAlertType.GUARD_UNRESPONSIVE
    const kind = isCall ? alert.officer_id : isUnsettled(alert, all) ? `unsettled ${isSilence}` : String(isKept)
    const count = (counts.get(kind) ?? 0) + 1
    counts.set(kind, count)
    return count <= (isCall ? MAX_CALLS_OF_OFFICER : MAX_STORED_ALERTS)
  })
  try {
    localStorage.setItem(STORAGE_KEYS.ADMIN_ALERTS, JSON.stringify(alerts))
    unstored = null
  } catch (error) {
    logger.warn('No room for the alerts:', error)
    unstored = alerts
  }
  return alerts
}

export function storeAlert(alert: AdminAlert): void {
  changeStoredAlerts((alerts) => [alert, ...alerts])
  window.dispatchEvent(new Event(ALERT_UPDATE_EVENT))
}
