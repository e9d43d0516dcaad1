import { createServiceClient, unwrap } from './clients.ts'

/** What the outbox does with a message, whatever its kind. */
export interface Delivery {
  payload: object
  /** What remains of the payload after the delivery: addresses and subject. */
  summary: object
  /** Hands the message to its service and returns the id given there; null without a key for it. */
  deliver: (() => Promise<string>) | null
}

interface Message extends Delivery {
  kind: 'email' | 'push'
  userId: string | null
  /** A message that is sent again under the same key goes out once. */
  key?: string
}

interface OutboxRow {
  id: number
  error: string | null
}

/** Sends a message through the outbox, where it stays when there is no service to deliver it. */
export async function sendThroughOutbox({ kind, userId, key, ...delivery }: Message): Promise<string> {
  const { payload, deliver } = delivery
  const outbox = createServiceClient().from('outbox')
  const insertion = outbox.upsert(
    { kind, user_id: userId, payload, key },
    { onConflict: 'key', ignoreDuplicates: true },
  )
  const added = unwrap(await insertion.select('id, error').maybeSingle<OutboxRow>())
  const { id, error: failure } = added ?? unwrap(await outbox.select('id, error').eq('key', key).single<OutboxRow>())
  // Only one that has failed is tried again.
  if (!deliver || (!added && !failure)) return String(id)
  return deliverWaiting(id, delivery)
}

/** Delivers a message that lies in the outbox already. */
export async function deliverWaiting(id: number, { payload, summary, deliver }: Delivery): Promise<string> {
  const outbox = createServiceClient().from('outbox')
  if (!deliver) {
    unwrap(await outbox.update({ payload, due_at: null }).eq('id', id))
    return String(id)
  }
  const messageId = await deliver().catch(async (error: unknown) => {
    await outbox.update({ error: String(error) }).eq('id', id)
    throw error
  })
  // The message is out: trouble with its record must not report it as failed, or it would be sent again.
  const { error } = await outbox
    .update({ sent_at: new Date().toISOString(), payload: summary, error: null, due_at: null })
    .eq('id', id)
  if (error) console.error('The outbox did not record a delivery', error)
  return messageId
}
