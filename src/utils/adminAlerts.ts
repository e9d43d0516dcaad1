/** What administrators see of their alerts. */
import { type AdminAlert, AdminAlertType } from '../types/alert'
import { IncidentCategory } from '../types/log'
import { parseUrl } from './parseUrl'
import { getWebAppUrl } from './webAppUrl'

/** Besides them, alerts named after an incident's category. */
const MAILED_TYPES: string[] = [
  AdminAlertType.EMERGENCY,
  AdminAlertType.GPS_OVERRIDE,
  AdminAlertType.MISSED_SCAN,
  AdminAlertType.HEARTBEAT_FAILURE,
  ...Object.values(IncidentCategory),
]

export function isActiveEmergency({ type, status = 'active', read }: AdminAlert): boolean {
  return type === AdminAlertType.EMERGENCY && status === 'active' && read !== true
}

export function isMailed({ type }: AdminAlert): boolean {
  return MAILED_TYPES.includes(type)
}

/** A critical incident raises two alerts: the call for help says it all. */
export function withoutTwins(alerts: AdminAlert[]): AdminAlert[] {
  const emergencies = alerts.filter(({ type }) => type === AdminAlertType.EMERGENCY)
  const told = new Set(emergencies.map(({ metadata }) => metadata?.incidentId).filter(Boolean))
  return alerts.filter(({ type, metadata }) => type === AdminAlertType.EMERGENCY || !told.has(metadata?.incidentId))
}

/** Who sends it: "Officer 12 at North Gate" comes from Officer 12. */
export function readSender({ details }: AdminAlert): string {
  return details.split(' at ', 1)[0] ?? details
}

/**
 * Where the alert leads inside the app. Whoever wrote the alert also wrote its address, so any other place is not
 * followed.
 */
export function findAlertPath({ metadata }: AdminAlert): string | null {
  const { actionUrl, incidentId } = metadata ?? {}
  if (typeof incidentId === 'string' && incidentId) {
    return `/dashboard?incident=${encodeURIComponent(incidentId)}#/incidents`
  }
  const url = typeof actionUrl === 'string' && parseUrl(actionUrl, location.origin)
  if (!url) return null
  const { origin, pathname, search, hash } = url
  const isOurs = origin === location.origin || getWebAppUrl()?.startsWith(origin)
  return isOurs && /^\/dashboard(\/|$)/.test(pathname) ? pathname + search + hash : null
}
