import { HOUR_MS } from '../config/constants'
import { createLogger } from '../config/logger'
import type { AdminAlert, AdminAlertType } from '../types/alert'
import { readTime } from '../utils/clock'
import { ALERT_UPDATE_EVENT, changeStoredAlerts } from './adminAlertList'
import { readAnswer } from './backend/backendAnswers'
import { watchTable } from './backend/tableChanges'
import { backendClient } from './backendClient'

const logger = createLogger('AlertService')

const CATCH_UP_INTERVAL_MS = 15_000
/** Of two alerts raised together, the one with the earlier time may arrive last. */
const OVERLAP_MS = 10_000

interface AlertRow extends Record<string, unknown> {
  id: string
  type: AdminAlertType
  details: string
  officer_id: string
  organization_id: string | null
  metadata: Record<string, unknown> | null
  timestamp: string
}

/**
 * Brings the alerts that are raised on other devices into this one's list until the returned operation is called:
 * at once while the connection holds, and after a break or a sleep those that were missed.
 */
export function receiveAdminAlerts(organizationId: string): () => void {
  const client = backendClient
  if (!client) return () => {}
  let newestSeen = readTime() - HOUR_MS
  let isStopped = false

  function receive(rows: AlertRow[]) {
    if (isStopped || rows.length === 0) return
    newestSeen = Math.max(newestSeen, ...rows.map(({ timestamp }) => Date.parse(timestamp)))
    keepReceivedAlerts(rows)
  }

  const catchUp = async () => {
    try {
      const since = new Date(newestSeen - OVERLAP_MS).toISOString()
      const missed = client.from('admin_alerts').select('*').eq('organization_id', organizationId)
      receive(await readAnswer<AlertRow[]>(missed.gte('timestamp', since).order('timestamp')))
    } catch (error) {
      logger.warn('Failed to read missed alerts:', error)
    }
  }

  const catchUpWhenSeen = () => document.visibilityState === 'visible' && void catchUp()
  document.addEventListener('visibilitychange', catchUpWhenSeen)
  // Whatever the live connection loses, a call for help still arrives, only later.
  const timer = setInterval(() => void catchUp(), CATCH_UP_INTERVAL_MS)
  const stopWatching = watchTable<AlertRow>({
    channelName: `admin_alerts:${organizationId}`,
    table: 'admin_alerts',
    event: 'INSERT',
    filter: `organization_id=eq.${organizationId}`,
    onChange: (change) => change && receive([change.new as AlertRow]),
    onStatus: (status) => status === 'SUBSCRIBED' && void catchUp(),
  })
  return () => {
    isStopped = true
    document.removeEventListener('visibilitychange', catchUpWhenSeen)
    clearInterval(timer)
    stopWatching()
  }
}

/** What was answered here stays answered. */
function keepReceivedAlerts(rows: AlertRow[]): void {
  let hasNews = false
  changeStoredAlerts((alerts) => {
    const received = new Map(rows.map((row) => [row.id, toStoredAlert(row)]))
    const known = alerts.map((alert) => {
      const row = received.get(alert.id)
      received.delete(alert.id)
      return row ? { ...row, ...alert, metadata: row.metadata } : alert
    })
    hasNews = received.size > 0
    return [...[...received.values()].reverse(), ...known]
  })
  if (hasNews) window.dispatchEvent(new Event(ALERT_UPDATE_EVENT))
}

function toStoredAlert(row: AlertRow): AdminAlert {
  return {
    id: row.id,
    type: row.type,
    details: row.details,
    officer_id: row.officer_id,
    organization_id: row.organization_id ?? undefined,
    metadata: row.metadata ?? undefined,
    read: false,
    timestamp: Date.parse(row.timestamp),
  }
}
