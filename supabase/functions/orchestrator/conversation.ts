import { createServiceClient, unwrap } from '../_shared/clients.ts'

export interface Message {
  role: 'user' | 'assistant'
  content: string
}

export interface Question {
  text: string
  at: number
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

/** The rows of a question and its answer, each with its own time: the chats sort by it, and one insert may share one. */
export function toRows(owner: { user_id: string; conversation_id: string }, asked: Question, answer: string) {
  const answeredAt = Math.max(Date.now(), asked.at + 1)
  return [
    { ...owner, role: 'user', content: asked.text, created_at: new Date(asked.at).toISOString() },
    { ...owner, role: 'assistant', content: answer, created_at: new Date(answeredAt).toISOString() },
  ] as const
}

export function readConversationId(value: unknown, fallback: string): string {
  return typeof value === 'string' && value ? value : fallback
}
