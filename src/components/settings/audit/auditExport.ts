import { fetchAuditLogs } from '../../../services/auditTrail'
import type { AuditLog, AuditLogFilters } from '../../../types/audit'
import { buildCsv } from '../../../utils/csv'

const PAGE_SIZE = 100
const MAX_ROWS = 10_000

/** All entries that the filters leave, newest first, up to 10,000. */
export async function buildAuditCsv(organizationId: string, filters: AuditLogFilters): Promise<string> {
  const entries: AuditLog[] = []
  for (let page = 1; entries.length < MAX_ROWS; page++) {
    const { logs, total } = await fetchAuditLogs(organizationId, filters, page, PAGE_SIZE)
    entries.push(...logs)
    if (logs.length < PAGE_SIZE || entries.length >= total) break
  }
  return buildCsv(
    ['Timestamp', 'Actor', 'Action', 'Resource Type', 'Resource Name', 'Changes'],
    entries.map(({ createdAt, actorEmail, action, resourceType, resourceName, changes }) => [
      new Date(createdAt).toISOString(),
      actorEmail,
      action,
      resourceType,
      resourceName,
      JSON.stringify(changes),
    ]),
  )
}
