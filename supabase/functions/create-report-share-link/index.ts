import { answerInvoke, Refusal, requireId } from '../_shared/answers.ts'
import { appUrl } from '../_shared/appUrl.ts'
import { requireCaller } from '../_shared/caller.ts'
import { createServiceClient, unwrap } from '../_shared/clients.ts'
import { createShareToken, hashShareToken } from '../_shared/shareLinks.ts'
import { findReport } from '../_shared/shiftRecord.ts'

Deno.serve(
  answerInvoke(async (body, request) => {
    const caller = await requireCaller(request)
    const report = await findReport(caller.client, requireId(body, 'reportId'))
    // Who has left an agency still reads the own reports of that time, but they are no longer for that person to hand on.
    if (!report?.organization_id || report.organization_id !== caller.organizationId)
      throw new Refusal(404, 'This report was not found.')
    // A colleague reads the report for its handoff note, but may not hand it on.
    const isEntitled = report.guard_id === caller.id || caller.isAdmin
    if (!isEntitled) throw new Refusal(403, 'Only the officer and administrators may share this report.')

    const token = createShareToken()
    const link = { report_id: report.id, organization_id: report.organization_id, created_by: caller.id }
    const links = createServiceClient().from('report_share_links')
    const stored = unwrap(
      await links
        .insert({ ...link, token_hash: await hashShareToken(token) })
        .select('expires_at')
        .single<{ expires_at: string }>(),
    )
    return {
      token,
      expiresAt: stored.expires_at,
      reportId: report.id,
      shareUrl: appUrl(`/report/share/${token}`),
    }
  }),
)
