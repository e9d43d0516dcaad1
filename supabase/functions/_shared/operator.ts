import { Refusal } from './answers.ts'
import { type Caller, requireCaller } from './caller.ts'
import { createServiceClient, unwrap } from './clients.ts'

/** The console looks for the first word of the refusal. */
export async function requireOperator(request: Request): Promise<Caller> {
  const caller = await requireCaller(request)
  if (!caller.isOperator) throw new Refusal(403, 'Unauthorized: platform operators only.')
  return caller
}

export interface AuditEntry {
  action: string
  /** Keys without a value are left out. */
  details?: Record<string, unknown>
  /** The agency that was looked at or changed. */
  organizationName?: string
}

export async function recordAction(operator: Caller, { action, details = {}, organizationName }: AuditEntry) {
  unwrap(
    await createServiceClient()
      .from('platform_audit_logs')
      .insert({
        actor_id: operator.id,
        actor_email: operator.email,
        action,
        details,
        target_identifier: organizationName,
        target_type: organizationName === undefined ? undefined : 'organization',
      }),
  )
}
