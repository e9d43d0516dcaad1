import { askGuardAgent } from '../../services/agentService'
import type { AgentReply } from '../../types/agent'
import type { LogEntry } from '../../types/log'
import { buildPatrolAgentContext } from '../../utils/patrolAgentContext'
import type { PatrolWork } from './patrolWork'

type AskingPatrol = Pick<PatrolWork, 'user' | 'site' | 'shiftStartTime'> & { logs: LogEntry[] }

/** Asks the assistant, who is told where the patrol stands. */
export function askPatrolAgent(query: string, { user, site, shiftStartTime, logs }: AskingPatrol): Promise<AgentReply> {
  const context = buildPatrolAgentContext(site, logs, shiftStartTime, user.name)
  return askGuardAgent(query, site.id, shiftStartTime, user.id, undefined, context)
}
