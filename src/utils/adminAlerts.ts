/** What administrators see of their alerts. */
import { DAY_MS, HOUR_MS } from '../config/constants'
import { type AdminAlert, AdminAlertType } from '../types/alert'
import { IncidentCategory } from '../types/log'
import type { User } from '../types/user'
import { formatAge } from './formatAge'
import { parseUrl } from './parseUrl'
import { isAdministrator } from './roles'
import { describeDelay, formatMoment } from './timeOfDay'
import { getWebAppUrl } from './webAppUrl'

/** Besides them, alerts named after an incident's category. */
const MAILED_TYPES: string[] = [
  AdminAlertType.EMERGENCY,
  AdminAlertType.GUARD_UNRESPONSIVE,
  AdminAlertType.GUARD_HEARD_AGAIN,
  AdminAlertType.GPS_OVERRIDE,
  AdminAlertType.MISSED_SCAN,
  AdminAlertType.HEARTBEAT_FAILURE,
  AdminAlertType.SHIFT_ENDED_OFF_SITE,
  AdminAlertType.SHIFT_EXTENDED,
  AdminAlertType.CREDENTIAL_REVIEW,
  AdminAlertType.PAYROLL_STOPPED,
  AdminAlertType.REPORT_UNDELIVERED,
  ...Object.values(IncidentCategory),
]

/** An office that was closed over the holidays has to hear what happened meanwhile. */
const CLOSED_MS = 7 * DAY_MS

/** The phone tells again as late as this that no round is walked. */
const MISSED_ROUNDS_MS = 4 * HOUR_MS

/** A call for help has its card, and the dashboard tells of licences when it opens. */
const TOLD_ELSEWHERE: string[] = [AdminAlertType.EMERGENCY, AdminAlertType.CREDENTIAL_EXPIRING]

export function isActiveEmergency({ type, status = 'active', read }: AdminAlert): boolean {
  return type === AdminAlertType.EMERGENCY && status === 'active' && read !== true
}

/** Severe incidents, and officers who do not answer. Everything else is routine. */
export function isGrave({ type }: AdminAlert): boolean {
  return type === AdminAlertType.GUARD_UNRESPONSIVE || Object.values<string>(IncidentCategory).includes(type)
}

/**
 * What waits to be shown beside the calls for help, newest first: phones that were heard again, and those still silent.
 * Apart from them, since somebody may be looking for hours, the other news. Severe incidents wait until somebody has seen
 * them, also those of the days before the page was opened: whoever takes over the desk must know as well. Routine alerts come
 * up beside them, for an hour; where no mail tells them, for a day.
 */
export function listPopUps(alerts: AdminAlert[], now: number, openedAt: number) {
  const waiting = alerts.filter(({ type, read }) => !read && !TOLD_ELSEWHERE.includes(type))
  const isSilence = ({ type }: AdminAlert) => type === AdminAlertType.GUARD_UNRESPONSIVE
  const isReturn = ({ type }: AdminAlert) => type === AdminAlertType.GUARD_HEARD_AGAIN
  const findFirst = (alert: AdminAlert) => {
    if (isGrave(alert)) return openedAt - CLOSED_MS
    if (alert.type === AdminAlertType.MISSED_SCAN) return now - MISSED_ROUNDS_MS
    return now - (MAILED_TYPES.includes(alert.type) ? HOUR_MS : DAY_MS)
  }
  const recent = waiting.filter((alert) => !isSilence(alert) && readArrival(alert) > findFirst(alert))
  const routine = recent.filter((alert) => !isReturn(alert) && !isGrave(alert))
  return {
    // Nobody takes an officer for found who is looked for since.
    returns: recent.filter((alert) => isReturn(alert) && !isOutdated(alert, alerts)),
    // A silence goes on until the phone is heard, also over days on which the office is closed.
    silences: waiting
      .filter((alert) => isSilence(alert) && !isOver(alert, alerts) && readArrival(alert) > now - CLOSED_MS)
      // After a second call for help there are two searches: the newest tells where.
      .filter(({ officer_id }, place, all) => all.findIndex((other) => other.officer_id === officer_id) === place)
      .filter(({ hiddenUntil = 0 }) => hiddenUntil <= now)
      .sort((one, other) => Number(hasCalled(other)) - Number(hasCalled(one))),
    incidents: recent.filter(isGrave),
    routine: routine.filter((alert) => isSameNews(alert, routine[0])),
  }
}

/** The last sign of a silent phone was a call for help: its officer is looked for first. */
function hasCalled({ metadata }: AdminAlert): boolean {
  return metadata?.hasCalled === true
}

/** Whoever skips a whole round misses every checkpoint in the same minute. */
export function isSameNews(alert: AdminAlert, newest?: AdminAlert): boolean {
  return alert.type === newest?.type && alert.officer_id === newest.officer_id
}

/** A severe incident that nobody has seen, or a phone that is still silent. */
export function isUnsettled(alert: AdminAlert, alerts: AdminAlert[]): boolean {
  return isGrave(alert) && !alert.read && !isOver(alert, alerts)
}

/** Whether the phone that was heard again has fallen silent, or called for help, after that. */
function isOutdated(found: AdminAlert, alerts: AdminAlert[]): boolean {
  const urgent: string[] = [AdminAlertType.GUARD_UNRESPONSIVE, AdminAlertType.EMERGENCY]
  return alerts.some(
    (alert) =>
      urgent.includes(alert.type) && alert.officer_id === found.officer_id && readArrival(alert) > readArrival(found),
  )
}

function isOver(silence: AdminAlert, alerts: AdminAlert[]): boolean {
  if (silence.type !== AdminAlertType.GUARD_UNRESPONSIVE) return false
  return alerts.some(
    (alert) =>
      alert.type === AdminAlertType.GUARD_HEARD_AGAIN &&
      alert.officer_id === silence.officer_id &&
      readArrival(alert) > readArrival(silence) &&
      // After a call, it has to be the return from that very silence: others end with a heartbeat.
      (hasCalled(alert) || !hasCalled(silence)),
  )
}

/** When it happened, and when the alert came in if that was later: the phone may have been without a network. */
export function describeAlertTime(alert: AdminAlert): string {
  const arrival = readArrival(alert)
  const { occurredAt = arrival } = alert
  if (Number.isNaN(occurredAt)) return ''
  if (alert.type === AdminAlertType.GUARD_UNRESPONSIVE) return `last heard ${formatMoment(occurredAt)}`
  return `${formatMoment(occurredAt)} · ${describeDelay(occurredAt, arrival) ?? formatAge(occurredAt)}`
}

/** Two clients may each have a "Main Gate": help must find the right one. */
export function readAddress({ metadata }: AdminAlert): string {
  return typeof metadata?.siteAddress === 'string' ? metadata.siteAddress : ''
}

/** Milliseconds. */
export function readArrival({ timestamp }: AdminAlert): number {
  return typeof timestamp === 'number' ? timestamp : Date.parse(timestamp)
}

/** Whether a mail went to any of these people: nobody is mailed what they have reported themselves. */
export function isMailed({ type, officer_id }: AdminAlert, people: User[]): boolean {
  return (
    MAILED_TYPES.includes(type) &&
    people.some(
      (person) =>
        isAdministrator(person) &&
        person.isActive !== false &&
        person.id !== officer_id &&
        person.settings?.emailNotifications !== false,
    )
  )
}

/** Who sends it: "Officer 12 at North Gate" comes from Officer 12. */
export function readSender({ details }: AdminAlert): string {
  return details.split(' at ', 1)[0] ?? details
}

/**
 * Where the alert leads inside the app. Whoever wrote the alert also wrote its address, so any other place is not
 * followed.
 */
export function findAlertPath({ metadata }: Pick<AdminAlert, 'metadata'>): string | null {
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
