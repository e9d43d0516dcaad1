import { useCallback, useEffect, useState } from 'react'
import { createLogger } from '../../config/logger'
import { useAuth } from '../../providers/AuthProvider'
import { usePatrol } from '../../providers/PatrolProvider'
import { askGuardAgent } from '../../services/agentService'
import {
  countStoredQuestions,
  fetchLatestToolCall,
  fetchStoredConversation,
  type StoredChatMessage,
} from '../../services/releaseGateService'

const logger = createLogger('TestOrchestrator')

export interface ReleaseGateCheck {
  name: string
  status: 'PENDING' | 'RUNNING' | 'PASS' | 'FAIL'
  message?: string
}

const CHECK_NAMES = ['Persistence Check', 'Idempotency Check', 'Audit Trail Check']

export function useReleaseGate() {
  const { currentUser } = useAuth()
  const { activeSite, shiftStartTime } = usePatrol()
  const userId = currentUser?.id
  // A conversation of its own: the questions must not stand among those of a shift. It is the same after a reload.
  const conversationId = `release-gate-${userId}`
  const [history, setHistory] = useState<StoredChatMessage[]>([])
  const [checks, setChecks] = useState<ReleaseGateCheck[]>(() =>
    CHECK_NAMES.map((name) => ({ name, status: 'PENDING' })),
  )
  const [isBusy, setIsBusy] = useState(false)

  /** A failed read leaves what is shown. */
  const refresh = useCallback(async () => {
    const messages = await fetchStoredConversation(conversationId).catch(() => null)
    if (messages) setHistory(messages)
    return messages ?? []
  }, [conversationId])
  useEffect(() => {
    void refresh()
  }, [refresh])

  const ask = (query: string, clientMsgId?: string) =>
    askGuardAgent(query, activeSite?.id, shiftStartTime ?? undefined, userId, clientMsgId, undefined, conversationId)

  const report = (index: number, status: ReleaseGateCheck['status'], message?: string) =>
    setChecks((shown) =>
      shown.map(({ name, ...rest }, i) => (i === index ? { name, status, message } : { name, ...rest })),
    )

  async function checkPersistence() {
    report(0, 'RUNNING')
    const { response } = await ask('Automated Test: What site am I at?')
    const rows = await refresh()
    if (response && rows.length > history.length) report(0, 'PASS', `AI responded and ${rows.length} rows found in DB.`)
    else report(0, 'FAIL', 'Response received but DB sync failed.')
  }

  async function checkIdempotency() {
    report(1, 'RUNNING')
    const clientMsgId = crypto.randomUUID()
    const query = `Idempotency Test Query ${Date.now()}`
    await ask(query, clientMsgId)
    await ask(query, clientMsgId)
    const count = await countStoredQuestions(clientMsgId).catch(() => 'unknown')
    if (count === 1) report(1, 'PASS', 'Double-send blocked as expected (1 row in DB).')
    else report(1, 'FAIL', `Deduplication failed: ${count} rows found.`)
  }

  async function checkAuditTrail() {
    report(2, 'RUNNING')
    const call = await fetchLatestToolCall(conversationId)
    if (call) report(2, 'PASS', `Logged tool: ${call.tool_name} (${call.status})`)
    else report(2, 'FAIL', 'No audit logs found for this conversation.')
  }

  async function runSuite() {
    if (!userId || isBusy) return
    setIsBusy(true)
    try {
      await checkPersistence()
      await checkIdempotency()
      await checkAuditTrail()
    } catch (error) {
      logger.error('Test Suite Failed:', error)
    }
    setIsBusy(false)
    await refresh()
  }

  async function send(text: string) {
    setIsBusy(true)
    await ask(text)
    await refresh()
    setIsBusy(false)
  }

  return { conversationId, history, checks, isBusy, isSignedIn: userId !== undefined, refresh, runSuite, send }
}
