/** What administrators read of the trail that `auditService` writes: officers' phones do without it. */
import { AUDIT_ACTIONS } from '../../config/auditActions'
import { DAY_MS } from '../../config/constants'
import { createLogger } from '../../config/logger'
import type { AuditAction, AuditChanges, AuditLog, AuditLogFilters, AuditSeverity, AuditStats } from '../../types/audit'
import { UserRole } from '../../types/user'
import { buildContainsFilter } from '../../utils/containsFilter'
import { logFailure, readCountedPage } from '../backend/backendAnswers'
import { requireBackendClient } from '../backendClient'

const logger = createLogger('AuditService')

const MAX_PAGE_SIZE = 100
const MAX_ROWS_FOR_STATS = 10_000
const MOST_ACTIVE_PEOPLE = 10
const RECENT_EVENTS = 10

export interface AuditLogPage {
  logs: AuditLog[]
  /** Of all pages. */
  total: number
}

export async function fetchAuditLogs(
  organizationId: string,
  filters: AuditLogFilters = {},
  page = 1,
  pageSize = 50,
): Promise<AuditLogPage> {
  const client = requireBackendClient()
  const pageNumber = Math.max(1, page)
  const rowsPerPage = Math.min(MAX_PAGE_SIZE, Math.max(1, pageSize))
  logger.info('Fetching audit logs', { organizationId, page: pageNumber, pageSize: rowsPerPage, filters })

  let query = client.from('audit_logs').select('*', { count: 'exact' }).eq('organization_id', organizationId)
  if (filters.action) query = query.eq('action', filters.action)
  // Hours that were corrected with their report have no entry of their own.
  if (filters.resourceType === 'time_log')
    query = query.or('resource_type.eq.time_log,action.eq.shift_report_corrected')
  else if (filters.resourceType) query = query.eq('resource_type', filters.resourceType)
  if (filters.actorId) query = query.eq('actor_id', filters.actorId)
  if (filters.startDate) query = query.gte('created_at', filters.startDate.toISOString())
  if (filters.endDate) query = query.lte('created_at', filters.endDate.toISOString())
  if (filters.search) query = query.or(buildContainsFilter(['resource_name', 'actor_email'], filters.search))

  // Many entries have the same time: without the id, pages would repeat some and leave out others.
  const sorted = query.order('created_at', { ascending: false }).order('id')
  const reading = readCountedPage<AuditRow>(pageNumber, rowsPerPage, (first, last) => sorted.range(first, last))
  const { rows, total } = await logFailure(logger, 'Failed to fetch audit logs', reading)
  logger.info('Audit logs fetched successfully', { rows: rows.length, total })
  return { logs: rows.map(toAuditLog), total }
}

/** Figures of the last days. A part whose query fails stays empty. */
export async function getAuditStats(organizationId: string, days = 30): Promise<AuditStats> {
  const client = requireBackendClient()
  const since = new Date(Date.now() - days * DAY_MS).toISOString()
  const inWindow = (columns: string, options?: { count: 'exact'; head: true }) =>
    client.from('audit_logs').select(columns, options).eq('organization_id', organizationId).gte('created_at', since)

  const total = await inWindow('id', { count: 'exact', head: true })
  const actions = await inWindow('action').limit(MAX_ROWS_FOR_STATS).returns<{ action: string }[]>()
  // Officers stand in the trail, too: they sign in, and correct their entries.
  const admins = inWindow('actor_id, actor_email').eq('actor_role', UserRole.ADMIN)
  const actors = await admins.limit(MAX_ROWS_FOR_STATS).returns<ActorRow[]>()
  const recent = await client
    .from('audit_logs')
    .select('*')
    .eq('organization_id', organizationId)
    .order('created_at', { ascending: false })
    .limit(RECENT_EVENTS)

  return {
    totalActions: total.count ?? 0,
    actionsByType: countByType(actions.data ?? []),
    actionsByUser: countByUser(actors.data ?? []),
    recentActivity: (recent.data ?? []).map(toAuditLog),
  }
}

/** The label of an event's code; codes unknown here are shown as they are. */
export function formatAuditAction(action: string): string {
  return AUDIT_ACTIONS[action as AuditAction]?.label ?? action
}

export function getActionSeverity(action: string): AuditSeverity {
  return AUDIT_ACTIONS[action as AuditAction]?.severity ?? 'low'
}

interface ActorRow {
  actor_id: string | null
  actor_email: string | null
}

function countByType(rows: { action: string }[]): Record<string, number> {
  const counts: Record<string, number> = {}
  for (const { action } of rows) counts[action] = (counts[action] ?? 0) + 1
  return counts
}

function countByUser(rows: ActorRow[]): AuditStats['actionsByUser'] {
  const people = new Map<string, AuditStats['actionsByUser'][number]>()
  for (const { actor_id, actor_email } of rows) {
    const userId = actor_id ?? ''
    const person = people.get(userId) ?? { userId, email: actor_email ?? '', count: 0 }
    person.count += 1
    people.set(userId, person)
  }
  return [...people.values()].sort((a, b) => b.count - a.count).slice(0, MOST_ACTIVE_PEOPLE)
}

interface AuditRow extends ActorRow {
  id: string
  organization_id: string
  actor_role: string | null
  action: string
  resource_type: string
  resource_id: string | null
  resource_name: string | null
  changes: AuditChanges | null
  metadata: Record<string, unknown> | null
  ip_address: string | null
  user_agent: string | null
  created_at: string
}

function toAuditLog(row: AuditRow): AuditLog {
  return {
    id: row.id,
    organizationId: row.organization_id,
    actorId: row.actor_id,
    actorEmail: row.actor_email,
    actorRole: row.actor_role,
    action: row.action,
    resourceType: row.resource_type,
    resourceId: row.resource_id,
    resourceName: row.resource_name,
    changes: row.changes ?? {},
    metadata: row.metadata ?? {},
    ipAddress: row.ip_address,
    userAgent: row.user_agent,
    createdAt: Date.parse(row.created_at),
  }
}
