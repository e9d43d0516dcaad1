import { createLogger } from '../../config/logger'
import { type AdminAlert, AdminAlertType, type AlertAnswer } from '../../types/alert'
import { isActiveEmergency, readArrival } from '../../utils/adminAlerts'
import { toMilliseconds } from '../../utils/storedTime'
import { isUuid } from '../../utils/uuid'
import { answerSoon, readAnswer, retryChange } from '../backend/backendAnswers'
import { watchTable } from '../backend/tableChanges'
import { backendClient } from '../backendClient'
import { ALERT_UPDATE_EVENT, changeStoredAlerts, readStoredAlerts } from './adminAlertList'

const logger = createLogger('AlertService')

const CATCH_UP_INTERVAL_MS = 15_000
/** Of two alerts raised together, the one with the earlier time may arrive last. */
const OVERLAP_MS = 10_000

interface AnswerRow {
  answered_at: string | null
  answered_by: string | null
  answered_by_name: string | null
}
interface AlertRow extends Record<string, unknown>, AnswerRow {
  /** When its answer was taken back. */
  reopened_at: string | null
  id: string
  type: AdminAlertType
  details: string
  officer_id: string
  organization_id: string | null
  metadata: Record<string, unknown> | null
  read: boolean
  occurred_at: string | null
  timestamp: string
}

/**
 * Brings the agency's alerts and their answers into this browser's list until the returned operation is called: at once
 * while the connection holds, and after a break or a sleep those that were missed.
 */
export function receiveAdminAlerts(organizationId: string): () => void {
  const client = backendClient
  if (!client) return () => {}
  /** Whatever the live connection brings does not count: it may have lost an earlier one. */
  let readUpTo: number | null = null
  let isStopped = false

  const catchUp = async (overlapMs = 0, isWhole = readUpTo === null) => {
    const since = isWhole ? null : new Date((readUpTo ?? 0) + 1 - overlapMs).toISOString()
    // Nobody may have looked for days: of what was open here, a whole answer names what still is.
    const leftOpen = isWhole ? listOpen(organizationId) : []
    try {
      const rows = await readAnswer<AlertRow[]>(client.rpc('read_alerts', { p_since: since }))
      if (isStopped) return
      const times = rows.flatMap(({ timestamp, answered_at, reopened_at }) => [
        timestamp,
        answered_at ?? timestamp,
        reopened_at ?? timestamp,
      ])
      if (rows.length > 0) readUpTo = Math.max(readUpTo ?? 0, ...times.map((time) => Date.parse(time)))
      const open = new Set(rows.map(({ id }) => id))
      keepReceivedAlerts(
        rows,
        leftOpen.filter(({ id }) => !open.has(id)),
      )
    } catch (error) {
      logger.warn('Failed to read missed alerts:', error)
    }
  }

  const catchUpWhenSeen = () =>
    document.visibilityState === 'visible' && void catchUp(OVERLAP_MS).then(() => catchUp(0, true))
  document.addEventListener('visibilitychange', catchUpWhenSeen)
  // Whatever the live connection loses, a call for help still arrives, only later.
  const timer = setInterval(() => void catchUp(), CATCH_UP_INTERVAL_MS)
  const stopWatching = watchTable<AlertRow>({
    channelName: `admin_alerts:${organizationId}`,
    table: 'admin_alerts',
    filter: `organization_id=eq.${organizationId}`,
    onChange(change) {
      if (change && change.eventType !== 'DELETE' && !isStopped) keepReceivedAlerts([change.new])
    },
    // Where no live connection comes about, the alerts of the start do not wait for the timer.
    onStatus: (status) => (status === 'SUBSCRIBED' || readUpTo === null) && void catchUp(OVERLAP_MS),
  })
  return () => {
    isStopped = true
    document.removeEventListener('visibilitychange', catchUpWhenSeen)
    clearInterval(timer)
    stopWatching()
  }
}

/** Calls for help that wait for an answer, and missed rounds that nobody has read of: they may have been walked since. */
function listOpen(organizationId: string): AdminAlert[] {
  return readStoredAlerts().filter(
    (alert) =>
      alert.organization_id === organizationId &&
      (isActiveEmergency(alert) || (alert.type === AdminAlertType.MISSED_SCAN && !alert.read)),
  )
}

/** Answers a call for help for all administrators. The first answer stays: resolves to the alert as it is then. */
export async function answerAdminAlert(id: string): Promise<AdminAlert | undefined> {
  // Without a backend, alerts have ids of another kind.
  const client = isUuid(id) && backendClient
  if (client) {
    const answer = () => answerSoon(readAnswer<AlertRow | null>(client.rpc('answer_alert', { p_alert_id: id })))
    const row = await retryChange(answer)
    if (row?.id) keepReceivedAlerts([row])
  }
  // Also one that is gone from the backend.
  const alerts = changeStoredAlerts((stored) =>
    stored.map((alert) => (alert.id === id ? { ...alert, read: true, status: 'acknowledged' } : alert)),
  )
  return alerts.find((alert) => alert.id === id)
}

/** Who has taken the call for help on that this incident was; null for nobody yet, and for lesser incidents. */
export async function fetchCallAnswer(incidentId: string): Promise<AlertAnswer | null> {
  if (!backendClient || !isUuid(incidentId)) return null
  const alert = backendClient.from('admin_alerts').select('answered_at, answered_by, answered_by_name')
  const row = await readAnswer<AnswerRow | null>(
    alert.eq('id', incidentId).eq('type', AdminAlertType.EMERGENCY).maybeSingle(),
  )
  return row && toAlertAnswer(row)
}

/** Whether anybody was told that an officer's phone has been silent since; where nobody knows, no. */
export async function isSilenceTold(officerId: string, heardAt = 0): Promise<boolean> {
  if (!backendClient) return false
  const silences = backendClient
    .from('admin_alerts')
    .select('id')
    .match({ officer_id: officerId, type: AdminAlertType.GUARD_UNRESPONSIVE })
    .gt('timestamp', new Date(heardAt).toISOString())
    .limit(1)
  try {
    return (await readAnswer<{ id: string }[]>(silences)).length > 0
  } catch (error) {
    logger.warn('Nobody knows whether a silence was told:', error)
    return false
  }
}

/** Alerts never change but for their answer, and what was seen here stays so. */
function keepReceivedAlerts(rows: AlertRow[], closed: AdminAlert[] = []): void {
  let hasNews = false
  changeStoredAlerts((alerts) => {
    const received = new Map(rows.map((row) => [row.id, toStoredAlert(row)]))
    const reopened = new Map(rows.map(({ id, reopened_at }) => [id, toMilliseconds(reopened_at) ?? 0]))
    for (const alert of closed) received.set(alert.id, { ...alert, read: true, status: 'acknowledged' })
    const known = alerts.map((alert) => {
      const row = received.get(alert.id)
      const { status, answer, metadata = alert.metadata } = row ?? {}
      received.delete(alert.id)
      // Its answer was taken back. Otherwise the row was read before the answer.
      if (row && !status && alert.answer && (reopened.get(alert.id) ?? 0) > alert.answer.time) {
        hasNews = true
        return row
      }
      if (!status) return { ...alert, metadata }
      hasNews ||= !alert.read
      return { ...alert, metadata, read: true, status, answer }
    })
    // Of an answered one that nobody here has seen, there is nothing to tell.
    const added = [...received.values()].filter(({ status }) => !status)
    hasNews ||= added.length > 0
    // Newest first: one that the live connection has lost comes after later ones.
    return [...added, ...known].sort((one, other) => readArrival(other) - readArrival(one))
  })
  if (hasNews) window.dispatchEvent(new Event(ALERT_UPDATE_EVENT))
}

function toAlertAnswer({ answered_at, answered_by, answered_by_name }: AnswerRow): AlertAnswer | null {
  return answered_at === null
    ? null
    : { userId: answered_by ?? '', name: answered_by_name ?? '', time: Date.parse(answered_at) }
}

function toStoredAlert(row: AlertRow): AdminAlert {
  const answer = toAlertAnswer(row)
  return {
    id: row.id,
    type: row.type,
    details: row.details,
    officer_id: row.officer_id,
    organization_id: row.organization_id ?? undefined,
    metadata: row.metadata ?? undefined,
    read: row.read,
    timestamp: Date.parse(row.timestamp),
    occurredAt: toMilliseconds(row.occurred_at),
    ...(answer && { status: 'acknowledged', answer }),
  }
}
