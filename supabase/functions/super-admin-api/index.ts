import { answerInvoke, type Body, Refusal } from '../_shared/answers.ts'
import type { Caller } from '../_shared/caller.ts'
import { requireOperator } from '../_shared/operator.ts'
import { getAuditLogs, getPlatformStats, searchUsers } from './lists.ts'
import { getOrganization, listOrganizations, unsuspendOrganization } from './organizations.ts'

const ACTIONS: Record<string, (body: Body, operator: Caller) => Promise<object>> = {
  get_platform_stats: getPlatformStats,
  list_organizations: listOrganizations,
  get_organization: getOrganization,
  unsuspend_organization: unsuspendOrganization,
  search_users: searchUsers,
  get_audit_logs: getAuditLogs,
}

Deno.serve(
  answerInvoke(async (body, request) => {
    const operator = await requireOperator(request)
    const action = Object.hasOwn(ACTIONS, String(body.action)) ? ACTIONS[String(body.action)] : undefined
    if (!action) throw new Refusal(400, 'Unknown action.')
    return action(body, operator)
  }),
)
