import type { Body } from '../_shared/answers.ts'
import { answerAdmin } from '../_shared/assistant/answerAdmin.ts'
import type { Admin } from '../_shared/caller.ts'
import { createServiceClient, unwrap } from '../_shared/clients.ts'
import { readConversation, readConversationId, toRows } from './conversation.ts'

export async function answerAdminQuestion(body: Body, query: string, admin: Admin): Promise<string> {
  const askedAt = Date.now()
  const conversationId = readConversationId(body.conversation_id, `admin-${crypto.randomUUID()}`)
  const history = await readConversation('admin_chat_history', admin.id, conversationId)
  const response = await answerAdmin(admin, { query, conversationId, timeZone: body.time_zone, history })
  const rows = toRows({ user_id: admin.id, conversation_id: conversationId }, { text: query, at: askedAt }, response)
  unwrap(await createServiceClient().from('admin_chat_history').insert(rows))
  return response
}
