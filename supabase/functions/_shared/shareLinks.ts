import { appUrl } from './appUrl.ts'
import type { Caller } from './caller.ts'
import { createServiceClient, unwrap } from './clients.ts'
import type { ReportRow } from './shiftRecord.ts'

/** A colleague reads the report for its handoff note, but may not hand it on. */
export function mayShareReport(report: ReportRow, caller: Caller): boolean {
  // Who has left an agency still reads the own reports of that time, but they are no longer for that person to hand on.
  const isOfAgency = Boolean(report.organization_id) && report.organization_id === caller.organizationId
  return isOfAgency && (report.guard_id === caller.id || caller.isAdmin)
}

/** The caller's right must have been checked. */
export async function createShareLink(report: ReportRow, caller: Caller) {
  const token = createShareToken()
  const link = { report_id: report.id, organization_id: report.organization_id, created_by: caller.id }
  const links = createServiceClient().from('report_share_links')
  const stored = unwrap(
    await links
      .insert({ ...link, token_hash: await hashShareToken(token) })
      .select('expires_at')
      .single<{ expires_at: string }>(),
  )
  // Before anybody gets the link: none is out that the audit trail does not tell.
  unwrap(
    await caller.client.rpc('log_audit_event', {
      p_organization_id: report.organization_id,
      p_actor_id: caller.id,
      p_action: 'report_shared',
      p_resource_type: 'shift_report',
      p_resource_id: report.id,
      p_resource_name: [report.guard_name, report.site_name].filter(Boolean).join(' - '),
    }),
  )
  return { token, expiresAt: stored.expires_at, url: appUrl(`/report/share/${token}`) }
}

/** Share links carry a secret of 256 bits; the database keeps only its hash. */
function createShareToken(): string {
  const bytes = crypto.getRandomValues(new Uint8Array(32))
  return btoa(String.fromCharCode(...bytes))
    .replaceAll('+', '-')
    .replaceAll('/', '_')
    .replaceAll('=', '')
}

export async function hashShareToken(token: string): Promise<string> {
  const hash = new Uint8Array(await crypto.subtle.digest('SHA-256', new TextEncoder().encode(token)))
  return Array.from(hash, (byte) => byte.toString(16).padStart(2, '0')).join('')
}
