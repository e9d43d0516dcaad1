import type { BadgeVariant } from '../ui/Badge'

/** How the operators' trail names its actions, in the order of the filter. */
export const SUPER_ADMIN_ACTION_LABELS: Record<string, { label: string; variant: BadgeVariant }> = {
  view_platform_stats: { label: 'View Stats', variant: 'neutral' },
  list_organizations: { label: 'List Orgs', variant: 'neutral' },
  view_organization: { label: 'View Org', variant: 'info' },
  suspend_organization: { label: 'Suspend', variant: 'danger' },
  unsuspend_organization: { label: 'Unsuspend', variant: 'success' },
  delete_organization: { label: 'Delete Org', variant: 'danger' },
  impersonate_start: { label: 'Impersonate Start', variant: 'warning' },
  impersonate_end: { label: 'Impersonate End', variant: 'neutral' },
  search_users: { label: 'Search Users', variant: 'neutral' },
  view_audit_logs: { label: 'View Audit', variant: 'neutral' },
  update_ticket: { label: 'Update Ticket', variant: 'info' },
  update_org_features: { label: 'Update Features', variant: 'info' },
  verify_config: { label: 'Verify Config', variant: 'neutral' },
  list_super_admins: { label: 'List Super Admins', variant: 'neutral' },
  add_super_admin: { label: 'Add Super Admin', variant: 'success' },
  remove_super_admin: { label: 'Remove Super Admin', variant: 'danger' },
}

type Details = Record<string, unknown>

/** One line about an entry's details, or null when they say nothing. */
export function summarizeSuperAdminAuditDetails(action: string, details?: Details | null): string | null {
  if (!details) return null
  const tell = (key: string, text: (value: unknown) => string) => (key in details ? [text(details[key])] : [])
  const parts = [
    ...tell('totalResults', (total) => `${total} result${total === 1 ? '' : 's'}`),
    ...tell('searchTerm', (term) => `searched "${term}"`),
    ...(Number(details.page) > 1 ? [`page ${details.page}`] : []),
    ...tell('statusFilter', (filter) => `filter: ${filter}`),
    ...tell('actionFilter', (filter) => `filter: ${filter}`),
    ...(OF_ACTION[action]?.(tell) ?? []),
  ]
  return parts.join(', ') || null
}

type Tell = (key: string, text: (value: unknown) => string) => string[]

const OF_ACTION: Record<string, (tell: Tell) => string[]> = {
  view_platform_stats: (tell) => [
    ...tell('totalOrganizations', (count) => `${count} orgs`),
    ...tell('totalUsers', (count) => `${count} users`),
  ],
  view_organization: (tell) => [
    ...tell('userCount', (count) => `${count} users`),
    ...tell('siteCount', (count) => `${count} sites`),
  ],
  suspend_organization: (tell) => tell('reason', (reason) => `reason: ${reason}`),
  update_ticket: (tell) => tell('status', (status) => `now ${String(status).replace('_', ' ')}`),
  impersonate_end: (tell) => tell('durationSeconds', (seconds) => `duration: ${Math.round(Number(seconds) / 60)}m`),
  list_super_admins: (tell) => [
    ...tell('totalSuperAdmins', (count) => `${count} total`),
    ...tell('activeCount', (count) => `${count} active`),
  ],
  verify_config: (tell) => [
    ...tell('databaseAvailable', (isAvailable) => (isAvailable ? 'DB: OK' : 'DB: unavailable')),
    ...tell('totalSuperAdmins', (count) => `${count} super admins`),
  ],
}
