/** What the operators' functions answer; the keys are those of the backend. */

export interface PlatformStats {
  totalOrganizations?: number
  totalUsers?: number
  totalSites?: number
  /** Agencies of the last 7 days. */
  recentSignups?: number
}

export interface OrganizationSummary {
  id: string
  name: string
  logo_url: string | null
  is_suspended: boolean
  billing_email: string | null
  userCount: number
  adminCount: number
  guardCount: number
  created_at: string
}

export interface OrganizationDetail {
  organization: {
    name: string
    logo_url: string | null
    billing_email: string | null
    phone: string | null
    address: string | null
    slug: string
    features?: Record<string, unknown> | null
    settings?: Record<string, unknown> | null
    is_suspended: boolean
    suspended_reason: string | null
    created_at: string
  }
  users: { id: string; name: string; email: string; avatar_url: string | null; role: string }[]
  userTotal: number
  usersTruncated: boolean
  sites: { id: string; name: string; address: string | null }[]
  siteTotal: number
  sitesTruncated: boolean
  auditLogs: {
    id: string
    action: string
    resource_type: string | null
    resource_name: string | null
    actor_email: string | null
    created_at: string
  }[]
  recentLogs: { id: string; type: string; content: string; created_at: string }[]
}

export interface UserSearchResult {
  id: string
  name: string
  email: string
  /** Only where it is another one. */
  sign_in_email: string | null
  avatar_url: string | null
  role: string
  /** False for whoever was removed from the agency. */
  is_active: boolean
  created_at: string
  organizations: { id: string; name: string } | null
}

export interface SuperAdminAuditEntry {
  id: string
  action: string
  created_at: string
  actor_email: string
  target_identifier: string | null
  target_type: string | null
  details?: Record<string, unknown> | null
}

export interface SuperAdminDebugInfo {
  checkedEmail: string
  envVarConfigured: boolean
  tableError?: string
  rpcError?: string
}

/** A refusal of the operators' function, with what helps to lift it. */
export interface SuperAdminApiError extends Error {
  hints?: string[]
  setupInstructions?: string
  debug?: SuperAdminDebugInfo
}
