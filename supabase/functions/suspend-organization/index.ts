import { answerInvoke, requireId, requireText } from '../_shared/answers.ts'
import { createServiceClient, unwrap } from '../_shared/clients.ts'
import { recordAction, requireOperator } from '../_shared/operator.ts'
import { tellSuspension } from '../_shared/suspension.ts'

Deno.serve(
  answerInvoke(async (body, request) => {
    const operator = await requireOperator(request)
    const reason = requireText(body, 'reason')
    const organizationId = requireId(body, 'organizationId')
    const organizationName: string | null = unwrap(
      await createServiceClient().rpc('suspend_organization', {
        p_organization_id: organizationId,
        p_reason: reason,
      }),
    )
    // Another operator was faster, and everybody has been told.
    if (organizationName === null) return { success: true }
    await tellSuspension(organizationId, true)
    await recordAction(operator, { action: 'suspend_organization', details: { reason }, organizationName })
    return { success: true }
  }),
)
