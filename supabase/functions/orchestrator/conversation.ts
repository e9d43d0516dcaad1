import { createServiceClient, unwrap } from '../_shared/clients.ts'

export interface Message {
  role: 'user' | 'assistant'
  content: string
}

/** Enough for "and yesterday?", short enough for a quick answer. */
const REMEMBERED_MESSAGES = 10

/** The end of a conversation, oldest message first; only the person's own. */
export async function readConversation(
  table: 'admin_chat_history' | 'guard_chat_history',
  userId: string,
  conversationId: string,
): Promise<Message[]> {
  const rows = unwrap(
    await createServiceClient()
      .from(table)
      .select('role, content')
      .eq('user_id', userId)
      .eq('conversation_id', conversationId)
      .order('created_at', { ascending: false })
      .limit(REMEMBERED_MESSAGES),
  )
  return (rows as Message[]).reverse()
}

export function readConversationId(value: unknown, fallback: string): string {
  return typeof value === 'string' && value ? value : fallback
}
