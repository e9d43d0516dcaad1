import { answerInvoke, Refusal, requireId } from '../_shared/answers.ts'
import { requireCaller } from '../_shared/caller.ts'
import { createShareLink, mayShareReport } from '../_shared/shareLinks.ts'
import { findReport } from '../_shared/shiftRecord.ts'

Deno.serve(
  answerInvoke(async (body, request) => {
    const caller = await requireCaller(request)
    const report = await findReport(caller.client, requireId(body, 'reportId'))
    if (!report?.organization_id || report.organization_id !== caller.organizationId)
      throw new Refusal(404, 'This report was not found.')
    if (!mayShareReport(report, caller))
      throw new Refusal(403, 'Only the officer and administrators may share this report.')

    const { token, expiresAt, url } = await createShareLink(report, caller)
    return { token, expiresAt, reportId: report.id, shareUrl: url }
  }),
)
