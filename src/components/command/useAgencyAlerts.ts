import { useCallback, useEffect, useEffectEvent, useState } from 'react'
import { readStoredAlerts, watchStoredAlerts } from '../../services/alerts/adminAlertList'
import { type AdminAlert, AdminAlertType } from '../../types/alert'
import type { User } from '../../types/user'
import { isNativeApp } from '../../utils/deviceDetection'

interface AgencyAlertsOptions {
  user: Pick<User, 'id' | 'organizationId'>
  isOnPatrol?: boolean
  /** At the start, and whenever alerts come in or are answered. */
  onNews?: (alerts: AdminAlert[]) => void
}

/** This browser's list of alerts, as far as they are meant for this administrator on this device. */
export function useAgencyAlerts({ user, isOnPatrol = false, onNews }: AgencyAlertsOptions) {
  const { id: userId, organizationId } = user
  /** Whoever hides must not be given away by the own phone. A screen in the office may run under the same name. */
  const isCarried = isOnPatrol || isNativeApp()
  const read = useCallback(
    () =>
      readStoredAlerts().filter(
        ({ type, officer_id, organization_id = organizationId }) =>
          organization_id === organizationId &&
          !(isCarried && officer_id === userId && type !== AdminAlertType.CREDENTIAL_EXPIRING),
      ),
    [userId, organizationId, isCarried],
  )
  const [alerts, setAlerts] = useState(read)
  const tellNews = useEffectEvent((news: AdminAlert[]) => onNews?.(news))

  const reload = useCallback(() => {
    const stored = read()
    setAlerts((shown) => (describe(shown) === describe(stored) ? shown : stored))
    return stored
  }, [read])

  useEffect(() => {
    const hearNews = () => tellNews(reload())
    const stop = watchStoredAlerts(hearNews)
    hearNews()
    return stop
  }, [reload])

  return { alerts, reload }
}

/** What would show a difference. */
function describe(alerts: AdminAlert[]): string {
  return JSON.stringify(alerts.map(({ id, read, status, hiddenUntil }) => [id, read, status, hiddenUntil]))
}
