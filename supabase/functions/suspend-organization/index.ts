import { answerInvoke, requireId, requireText } from '../_shared/answers.ts'
import { createServiceClient, unwrap } from '../_shared/clients.ts'
import { recordAction, requireOperator } from '../_shared/operator.ts'

Deno.serve(
  answerInvoke(async (body, request) => {
    const operator = await requireOperator(request)
    const reason = requireText(body, 'reason')
    const organizationName: string = unwrap(
      await createServiceClient().rpc('suspend_organization', {
        p_organization_id: requireId(body, 'organizationId'),
        p_reason: reason,
      }),
    )
    await recordAction(operator, { action: 'suspend_organization', details: { reason }, organizationName })
    return { success: true }
  }),
)
