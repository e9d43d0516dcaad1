import { fetchAuditLogs } from '../../../services/administration/auditTrail'
import type { AuditLog, AuditLogFilters } from '../../../types/audit'
import { buildCsv } from '../../../utils/csv'

const PAGE_SIZE = 100
const MAX_ROWS = 10_000

/** The entries that the filters leave, newest first; of more than 10,000 the oldest are left out. */
export async function buildAuditCsv(organizationId: string, filters: AuditLogFilters) {
  const entries: AuditLog[] = []
  let leftOutCount = 0
  for (let page = 1; entries.length < MAX_ROWS; page++) {
    const { logs, total } = await fetchAuditLogs(organizationId, filters, page, PAGE_SIZE)
    entries.push(...logs)
    leftOutCount = Math.max(0, total - entries.length)
    if (logs.length < PAGE_SIZE || leftOutCount === 0) break
  }
  const text = buildCsv(
    ['Timestamp', 'Actor', 'Action', 'Resource Type', 'Resource Name', 'Changes'],
    entries.map(({ createdAt, actorEmail, action, resourceType, resourceName, changes, metadata }) => [
      new Date(createdAt).toISOString(),
      actorEmail,
      action,
      resourceType,
      resourceName,
      // With to whom a report went, and why hours were corrected.
      JSON.stringify({ ...changes, ...metadata }),
    ]),
  )
  return { text, leftOutCount }
}
