import { readAnswer, readCount } from './backend/backendAnswers'
import { requireBackendClient } from './backendClient'

/** One stored message of an officer's assistant. */
export interface StoredChatMessage {
  id: string
  seq: number
  role: 'user' | 'assistant'
  content: string
  client_msg_id: string | null
  created_at: string
}

export function fetchStoredConversation(conversationId: string): Promise<StoredChatMessage[]> {
  const messages = requireBackendClient().from('guard_chat_history').select('*')
  return readAnswer(messages.eq('conversation_id', conversationId).order('seq'))
}

/** How many messages are stored under an id that the device gave one question. */
export function countStoredQuestions(clientMsgId: string): Promise<number> {
  const messages = requireBackendClient().from('guard_chat_history').select('id', { count: 'exact', head: true })
  return readCount(messages.eq('client_msg_id', clientMsgId))
}

export function fetchLatestToolCall(conversationId: string): Promise<{ tool_name: string; status: string } | null> {
  const calls = requireBackendClient().from('ai_tool_calls').select('*').eq('conversation_id', conversationId)
  return readAnswer(calls.order('created_at', { ascending: false }).limit(1).maybeSingle())
}
