import { readAgency } from '../_shared/agency.ts'
import { type Body, Refusal, requireId } from '../_shared/answers.ts'
import type { Caller } from '../_shared/caller.ts'
import { createServiceClient, unwrap } from '../_shared/clients.ts'
import { recordAction } from '../_shared/operator.ts'
import { tellSuspension } from '../_shared/suspension.ts'
import { readOptionalText, readPage } from './paging.ts'

/** So many people and sites a detail page lists. */
const MAX_LISTED = 50
const MAX_RECENT = 10

export async function listOrganizations(body: Body, operator: Caller): Promise<object> {
  const { page, pageSize, from } = readPage(body)
  const searchTerm = readOptionalText(body.search)
  const statusFilter =
    body.statusFilter === 'active' || body.statusFilter === 'suspended' ? body.statusFilter : undefined
  const found: { organizations: object[]; total: number } = unwrap(
    await createServiceClient().rpc('list_organizations', {
      p_search: searchTerm ?? '',
      p_is_suspended: statusFilter ? statusFilter === 'suspended' : null,
      p_offset: from,
      p_limit: pageSize,
    }),
  )
  const details = { totalResults: found.total, searchTerm, page, statusFilter }
  await recordAction(operator, { action: 'list_organizations', details })
  return found
}

export async function getOrganization(body: Body, operator: Caller): Promise<object> {
  const id = requireId(body, 'organizationId')
  const service = createServiceClient()
  const newest = (table: string, columns: string, limit: number, time = 'created_at') =>
    service
      .from(table)
      .select(columns, { count: 'exact' })
      .eq('organization_id', id)
      .order(time, { ascending: false })
      .order('id')
      .limit(limit)
  const [organizations, users, sites, auditLogs, recentLogs] = await Promise.all([
    service
      .from('organizations')
      .select(
        'name, logo_url, billing_email, phone, address, slug, features, settings, is_suspended, suspended_reason, created_at',
      )
      .eq('id', id)
      .maybeSingle(),
    newest('profiles', 'id, name, email, avatar_url, role', MAX_LISTED).eq('is_active', true),
    newest('sites', 'id, name, address', MAX_LISTED),
    newest('audit_logs', 'id, action, resource_type, resource_name, actor_email, created_at', MAX_RECENT),
    newest('log_entries', 'id, type, content, created_at:timestamp', MAX_RECENT, 'timestamp'),
  ])
  const organization = unwrap(organizations)
  if (!organization) throw new Refusal(404, 'This organization was not found.')
  const userTotal = users.count ?? 0
  const siteTotal = sites.count ?? 0
  await recordAction(operator, {
    action: 'view_organization',
    details: { userCount: userTotal, siteCount: siteTotal },
    organizationName: organization.name,
  })
  return {
    organization,
    users: unwrap(users),
    userTotal,
    usersTruncated: userTotal > MAX_LISTED,
    sites: unwrap(sites),
    siteTotal,
    sitesTruncated: siteTotal > MAX_LISTED,
    auditLogs: unwrap(auditLogs),
    recentLogs: unwrap(recentLogs),
  }
}

export async function unsuspendOrganization(body: Body, operator: Caller): Promise<object> {
  const id = requireId(body, 'organizationId')
  const organization = unwrap(
    await createServiceClient()
      .from('organizations')
      .update({ is_suspended: false, suspended_reason: null })
      .eq('id', id)
      .eq('is_suspended', true)
      .select('name')
      .maybeSingle<{ name: string }>(),
  )
  if (!organization) {
    if (!(await readAgency(id))) throw new Refusal(404, 'This organization was not found.')
    // Another operator was faster, and everybody has been told.
    return { success: true }
  }
  await tellSuspension(id, false)
  await recordAction(operator, { action: 'unsuspend_organization', organizationName: organization.name })
  return { success: true }
}
