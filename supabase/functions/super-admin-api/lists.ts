import type { Body } from '../_shared/answers.ts'
import type { Caller } from '../_shared/caller.ts'
import { createServiceClient, unwrap } from '../_shared/clients.ts'
import { recordAction } from '../_shared/operator.ts'
import { readOptionalText, readPage } from './paging.ts'

const WEEK_MS = 7 * 24 * 3_600_000

export async function getPlatformStats(_: Body, operator: Caller): Promise<object> {
  const service = createServiceClient()
  const count = (table: string) => service.from(table).select('id', { count: 'exact', head: true })
  const lastWeek = new Date(Date.now() - WEEK_MS).toISOString()
  const answers = await Promise.all([
    count('organizations'),
    count('profiles').eq('is_active', true),
    count('sites'),
    count('organizations').gte('created_at', lastWeek),
  ])
  const [totalOrganizations, totalUsers, totalSites, recentSignups] = answers.map((answer) => {
    if (answer.error) throw answer.error
    return answer.count ?? 0
  })
  await recordAction(operator, { action: 'view_platform_stats', details: { totalOrganizations, totalUsers } })
  return { totalOrganizations, totalUsers, totalSites, recentSignups }
}

export async function searchUsers(body: Body, operator: Caller): Promise<object> {
  const { page, pageSize, from } = readPage(body)
  const searchTerm = readOptionalText(body.search)
  const found: { users: object[]; total: number } = unwrap(
    await createServiceClient().rpc('search_people', {
      p_search: searchTerm ?? '',
      p_offset: from,
      p_limit: pageSize,
    }),
  )
  await recordAction(operator, { action: 'search_users', details: { totalResults: found.total, searchTerm, page } })
  return found
}

export async function getAuditLogs(body: Body, operator: Caller): Promise<object> {
  const { page, from, to } = readPage(body)
  const actionFilter = readOptionalText(body.actionFilter)
  let entries = createServiceClient()
    .from('platform_audit_logs')
    .select('id, created_at, actor_email, action, target_identifier, target_type, details', { count: 'exact' })
  if (actionFilter) entries = entries.eq('action', actionFilter)
  const found = await entries.order('created_at', { ascending: false }).order('id').range(from, to)
  const total = found.count ?? 0
  const logs = unwrap(found)
  await recordAction(operator, { action: 'view_audit_logs', details: { totalResults: total, page, actionFilter } })
  return { logs, total }
}
