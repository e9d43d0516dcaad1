import { sendAlertMessages } from '../_shared/alertMessages.ts'
import { answerInvoke, requireId, requireText } from '../_shared/answers.ts'
import { readBearer } from '../_shared/caller.ts'
import { createCallerClient, createServiceClient, unwrap } from '../_shared/clients.ts'

/** Stores an alert, together with the messages to all who must hear of it, and sends them after the answer. */
Deno.serve(
  answerInvoke(async (body, request) => {
    const alert = {
      id: requireId(body, 'id'),
      type: requireText(body, 'type'),
      details: requireText(body, 'details'),
      officer_id: body.officerId,
      organization_id: body.organizationId,
      metadata: body.metadata,
      occurred_at: body.occurredAt,
    }
    // Whoever waits for the answer may be in danger: the row rules alone decide, in one request.
    const alerts = createCallerClient(readBearer(request)).from('admin_alerts')
    const { error } = await alerts.upsert(alert, { onConflict: 'id', ignoreDuplicates: true })
    if (error) unwrap({ data: null, error })
    EdgeRuntime.waitUntil(sendAlertMessages())
    return { id: alert.id, ...(alert.type === 'EMERGENCY' && !(await hasMessages(alert.id)) && { isUnheard: true }) }
  }),
)

/** Whoever calls for help must know when no administrator has a phone or address to hear it by. */
async function hasMessages(alertId: string): Promise<boolean> {
  const messages = createServiceClient().from('outbox').select('id').eq('alert_id', alertId).limit(1)
  return unwrap(await messages).length > 0
}
