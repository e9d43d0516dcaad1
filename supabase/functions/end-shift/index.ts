import { answerInvoke, type Body, Refusal, requireId } from '../_shared/answers.ts'
import { type Caller, checkClaim, requireAdmin, requireCaller } from '../_shared/caller.ts'
import { createServiceClient, unwrap } from '../_shared/clients.ts'

/** So long a start, an end or their recording may take. */
const DELAY_TOLERANCE_MS = 300_000

interface ShiftRow {
  start_time: string
  created_at: string
  status: 'ACTIVE' | 'LOCKED' | 'COMPLETED'
}

Deno.serve(
  answerInvoke(async (body, request) => {
    try {
      return await (body.targetUserId ? endForMember(body, request) : endOwnShift(body, await requireCaller(request)))
    } catch (error) {
      // The phone closes the shift itself when it reads `success: false`, and takes any other answer for a closed one.
      if (error instanceof Refusal && error.status !== 401) return { success: false, error: error.message }
      throw error
    }
  }),
)

async function endOwnShift(body: Body, caller: Caller): Promise<object> {
  checkClaim(body, 'organizationId', caller.organizationId)
  const shiftId = requireId(body, 'shiftId')
  const shifts = caller.client.from('shifts').select('start_time, created_at, status').eq('user_id', caller.id)
  const shift = unwrap(await shifts.eq('id', shiftId).maybeSingle<ShiftRow>())
  if (!shift) throw new Refusal(404, 'This shift is not one of yours.')
  // A late repetition must not end the patrol that has begun since.
  const timeLogId =
    shift.status === 'COMPLETED'
      ? await findTimeLog(caller, shiftId)
      : await closeShift(caller.id, findEnd(body, shift), typeof body.timezone === 'string' ? body.timezone : null)
  return { success: true, timeLogId: timeLogId ?? undefined }
}

async function endForMember(body: Body, request: Request): Promise<object> {
  const { client, organizationId } = await requireAdmin(request)
  checkClaim(body, 'organizationId', organizationId)
  const members = client.from('profiles').select('id, name').eq('organization_id', organizationId)
  const member = unwrap(
    await members.eq('id', requireId(body, 'targetUserId')).maybeSingle<{ id: string; name: string | null }>(),
  )
  if (!member) throw new Refusal(404, 'This person is not a member of your organization.')
  const openShifts = client.from('shifts').select('id').eq('user_id', member.id).neq('status', 'COMPLETED')
  const isOnPatrol = unwrap(await openShifts.limit(1)).length > 0
  await closeShift(member.id, toPossibleEnd(body, 0))
  // It sets somebody's hours. With a time, an office screen tidies up after a phone that was not heard for long.
  if (isOnPatrol && body.shiftEndTime === undefined) {
    const event = {
      p_action: 'patrol_ended',
      p_resource_type: 'user',
      p_resource_id: member.id,
      p_resource_name: member.name,
    }
    const logged = await client.rpc('log_audit_event', {
      p_organization_id: organizationId,
      p_actor_id: null,
      ...event,
    })
    // The watch has ended all the same.
    if (logged.error) console.error('The end of a patrol was not logged', logged.error)
  }
  // The office looks for the shift in its reports at once. Where this fails, the jobs write the report a few minutes later.
  await createServiceClient().functions.invoke('run-task', { body: { task: 'keep_reports', officerId: member.id } })
  return { success: true }
}

/**
 * The phone's time, as long as it can be true. A shift is recorded when it begins: as much as has passed since then
 * is owed to the officer, whatever the phone's clock showed at the start or was set to later.
 */
function findEnd(body: Body, shift: ShiftRow): number {
  const start = Date.parse(shift.start_time)
  const recordedAt = Date.parse(shift.created_at)
  if (recordedAt - start > DELAY_TOLERANCE_MS) return toPossibleEnd(body, start)
  const end = start + Date.now() - recordedAt
  const isTrue = Math.abs(Number(body.shiftEndTime) - end) < DELAY_TOLERANCE_MS
  return isTrue ? Number(body.shiftEndTime) : end
}

/** An end that cannot be must not cost the officer the hours: then it is now. */
function toPossibleEnd({ shiftEndTime }: Body, startTime: number): number {
  const now = Date.now()
  return typeof shiftEndTime === 'number' && shiftEndTime > startTime ? Math.min(shiftEndTime, now) : now
}

async function closeShift(userId: string, end: number, timezone: string | null = null): Promise<string | null> {
  return unwrap(
    await createServiceClient().rpc('close_shift', {
      p_user_id: userId,
      p_end: new Date(end).toISOString(),
      p_timezone: timezone,
    }),
  )
}

async function findTimeLog({ client }: Caller, shiftId: string): Promise<string | undefined> {
  const logs = client.from('time_logs').select('id').eq('shift_id', shiftId)
  return unwrap(await logs.maybeSingle<{ id: string }>())?.id
}
