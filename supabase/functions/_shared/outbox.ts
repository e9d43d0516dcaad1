import { createServiceClient, unwrap } from './clients.ts'

interface Message {
  kind: 'email' | 'push'
  userId: string | null
  payload: object
  /** What remains of the payload after the delivery: addresses and subject. */
  summary: object
  /** Hands the message to its service and returns the id given there; null without a key for it. */
  deliver: (() => Promise<string>) | null
}

/** Sends a message through the outbox, where it stays when there is no service to deliver it. */
export async function sendThroughOutbox({ kind, userId, payload, summary, deliver }: Message): Promise<string> {
  const outbox = createServiceClient().from('outbox')
  const { id } = unwrap(await outbox.insert({ kind, user_id: userId, payload }).select('id').single<{ id: number }>())
  if (!deliver) return String(id)
  const messageId = await deliver().catch(async (error: unknown) => {
    await outbox.update({ error: String(error) }).eq('id', id)
    throw error
  })
  // The message is out: trouble with its record must not report it as failed, or it would be sent again.
  const { error } = await outbox.update({ sent_at: new Date().toISOString(), payload: summary }).eq('id', id)
  if (error) console.error('The outbox did not record a delivery', error)
  return messageId
}
