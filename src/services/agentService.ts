import { createLogger } from '../config/logger'
import type { AdminChatMessage, AgentReply, GuardAgentInput } from '../types/agent'
import { readFailureMessage } from '../utils/describeFailure'
import { findFailureKind } from '../utils/failureKind'
import { buildGuardAgentContext, buildOfflineAgentReply } from '../utils/guardAgentContext'
import { withTimeout } from '../utils/withTimeout'
import { readAnswer } from './backend/backendAnswers'
import { invokeFunction } from './backend/functionCalls'
import { backendClient, requireBackendClient } from './backendClient'
import { buildGuardConversationId } from './shiftService'

export { buildGuardAgentContext, buildOfflineAgentReply } from '../utils/guardAgentContext'

const logger = createLogger('Tarvoxen')

const CONVERSATION_LIMIT = 500
const HISTORY_LIMIT = 50
/** The model has 30 seconds on the server, which first reads the agency's data. */
const ANSWER_TIMEOUT_MS = 45_000
const OUT_OF_REACH = "I'm having trouble connecting to the AI core. Please try again in a moment."

/** Asks the administrators' assistant, then its stand-in; the last answer is made here. */
export async function askAdminAgent(query: string, conversationId?: string): Promise<AgentReply> {
  requireBackendClient()
  const time = getLocalTimeContext()
  const context = { local_time: time.localTime, time_zone: time.timeZone }
  try {
    return await askAssistant({
      query,
      conversation_id: conversationId || `admin-${crypto.randomUUID()}`,
      ...context,
      context_type: 'admin',
    })
  } catch (error) {
    logger.error('Admin Agent Failed:', error)
  }
  try {
    const question = { action: 'askAdmin', query, userId: null, ...context }
    const { text } = await ask<{ text?: string }>('gemini-api', question)
    if (text) return { response: text, mode: 'fallback' }
  } catch (error) {
    logger.error('Admin fallback also failed:', error)
    // Where the day's limit is reached, another try leads nowhere.
    const kind = findFailureKind(error)
    if (kind !== 'unreachable' && kind !== 'busy')
      return { response: readFailureMessage(error, OUT_OF_REACH), mode: 'local' }
  }
  return { response: OUT_OF_REACH, mode: 'local' }
}

/** Answers an officer on patrol, who is told by `snapshot` where things stand. */
export async function askGuardAgent(
  query: string,
  siteId?: string,
  shiftStart?: number,
  userId?: string,
  clientMsgId?: string,
  snapshot?: GuardAgentInput,
  /** Only for tests of the assistant; officers talk in that of their shift. */
  conversationId = userId ? buildGuardConversationId(userId, shiftStart) : `guard-session-${crypto.randomUUID()}`,
): Promise<AgentReply> {
  requireBackendClient()
  try {
    const time = getLocalTimeContext()
    return await askAssistant({
      query,
      conversation_id: conversationId,
      client_msg_id: clientMsgId || crypto.randomUUID(),
      local_time: time.localTime,
      time_zone: time.timeZone,
      site_id: siteId,
      context_type: 'officer',
      guard_context: buildGuardAgentContext(snapshot),
    })
  } catch (error) {
    logger.error('Guard Agent Failed:', error)
    return { response: buildOfflineAgentReply(snapshot), mode: 'local' }
  }
}

interface AdminChatRow {
  id: string
  role: AdminChatMessage['role']
  content: string
  created_at: string
  conversation_id: string
}

/** The end of a conversation of the administrator's assistant, oldest message first; without an id, of all. */
export async function fetchAdminChatHistory(userId: string, conversationId?: string): Promise<AdminChatMessage[]> {
  if (!backendClient) return []
  try {
    let query = backendClient
      .from('admin_chat_history')
      .select('id, role, content, created_at, conversation_id')
      .eq('user_id', userId)
    if (conversationId) query = query.eq('conversation_id', conversationId)
    const limit = conversationId ? CONVERSATION_LIMIT : HISTORY_LIMIT
    const rows = await readAnswer<AdminChatRow[]>(query.order('created_at', { ascending: false }).limit(limit))
    return rows.reverse().map((row) => ({
      id: row.id,
      role: row.role,
      content: row.content,
      createdAt: new Date(row.created_at),
      conversationId: row.conversation_id,
    }))
  } catch (error) {
    logger.error('Load chat history failed:', error)
    return []
  }
}

export async function getActiveConversationId(userId: string): Promise<string | null> {
  if (!backendClient) return null
  try {
    const { data } = await backendClient
      .from('admin_chat_history')
      .select('conversation_id')
      .eq('user_id', userId)
      .not('conversation_id', 'is', null)
      .order('created_at', { ascending: false })
      .limit(1)
      .maybeSingle()
    return data?.conversation_id ?? null
  } catch (error) {
    logger.error('Get active conversation failed:', error)
    return null
  }
}

export function getLocalTimeContext(): { localTime: string; timeZone: string } {
  return {
    localTime: new Date().toISOString(),
    timeZone: Intl.DateTimeFormat().resolvedOptions().timeZone,
  }
}

async function askAssistant(question: object): Promise<AgentReply> {
  const { response } = await ask<{ response: string }>('orchestrator', question)
  return { response, mode: 'primary' }
}

/** On a silent connection the next in the chain has to answer. */
function ask<Answer>(name: string, question: object): Promise<Answer> {
  return withTimeout(invokeFunction<Answer>(name, question), ANSWER_TIMEOUT_MS)
}
