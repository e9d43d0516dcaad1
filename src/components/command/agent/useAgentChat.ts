import { useCallback, useEffect, useRef, useState } from 'react'
import { createLogger } from '../../../config/logger'
import { askAdminAgent, fetchAdminChatHistory, getActiveConversationId } from '../../../services/agentService'
import type { AgentReply } from '../../../types/agent'
import { TimeoutError, withTimeout } from '../../../utils/withTimeout'

const logger = createLogger('AgentChat')

const HISTORY_TIMEOUT_MS = 5000
const NO_ANSWER = 'The assistant sent no answer. Please ask again.'

export interface AgentChatMessage {
  role: 'user' | 'agent'
  content: string
  timestamp: Date
  /** On answers: who gave them. */
  mode?: AgentReply['mode']
}

/** The administrator's conversation: the latest one comes back, and a new one can be begun at any time. */
export function useAgentChat(userId: string | undefined) {
  const [messages, setMessages] = useState<AgentChatMessage[]>([])
  const [isPending, setIsPending] = useState(false)
  const [isLoading, setIsLoading] = useState(userId !== undefined)
  const [loadError, setLoadError] = useState<string | null>(null)
  const [lastMode, setLastMode] = useState<AgentReply['mode']>('primary')
  const conversationId = useRef<string>(undefined)
  const isSending = useRef(false)
  /** Counts what the person begins: history that arrives later belongs to a conversation left behind. */
  const beginnings = useRef(0)

  const restore = useCallback(async () => {
    if (!userId) return
    const beginning = beginnings.current
    const activeId = await getActiveConversationId(userId)
    if (beginning !== beginnings.current) return
    conversationId.current = activeId ?? crypto.randomUUID()
    if (!activeId) return
    const history = await fetchAdminChatHistory(userId, activeId)
    if (beginning !== beginnings.current || history.length === 0) return
    setMessages(
      history.map(({ role, content, createdAt }) => ({
        role: role === 'user' ? 'user' : 'agent',
        content,
        timestamp: createdAt,
        mode: role === 'user' ? undefined : 'primary',
      })),
    )
  }, [userId])

  useEffect(() => {
    if (!userId) return
    withTimeout(restore(), HISTORY_TIMEOUT_MS)
      .catch((error) => {
        logger.error('Failed to load chat history:', error)
        const reason = error instanceof TimeoutError ? 'Loading timed out' : 'Failed to load history'
        setLoadError(`${reason}. You can retry or start a new conversation.`)
      })
      .finally(() => setIsLoading(false))
  }, [userId, restore])

  async function retry() {
    setLoadError(null)
    setIsLoading(true)
    try {
      await restore()
    } catch (error) {
      logger.error('Retry failed:', error)
      setLoadError('Retry failed. Start a new conversation instead.')
    } finally {
      setIsLoading(false)
    }
  }

  function beginConversation() {
    beginnings.current++
    conversationId.current = crypto.randomUUID()
    setMessages([])
    setLoadError(null)
  }

  async function send(text: string) {
    if (isSending.current || text.trim() === '') return
    isSending.current = true
    const beginning = ++beginnings.current
    if (userId) conversationId.current ??= crypto.randomUUID()
    setMessages((shown) => [...shown, { role: 'user', content: text, timestamp: new Date() }])
    setIsPending(true)
    try {
      const { response, mode } = await askAdminAgent(text, conversationId.current)
      setLastMode(mode)
      // An answer to a conversation that was left would stand in the new one without its question.
      if (beginning !== beginnings.current) return
      const answer = { role: 'agent' as const, content: response || NO_ANSWER, timestamp: new Date(), mode }
      setMessages((shown) => [...shown, answer])
    } catch (error) {
      logger.error('The assistant could not be asked:', error)
    } finally {
      setIsPending(false)
      isSending.current = false
    }
  }

  return {
    messages,
    isPending,
    isLoading,
    loadError,
    lastMode,
    retry: () => void retry(),
    beginConversation,
    send: (text: string) => void send(text),
  }
}
