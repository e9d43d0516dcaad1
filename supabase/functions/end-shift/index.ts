import { answerInvoke, type Body, Refusal, requireId } from '../_shared/answers.ts'
import { type Caller, checkClaim, requireAdmin, requireCaller } from '../_shared/caller.ts'
import { createServiceClient, unwrap } from '../_shared/clients.ts'

interface ShiftRow {
  start_time: string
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
  const shifts = caller.client.from('shifts').select('start_time, status').eq('user_id', caller.id)
  const shift = unwrap(await shifts.eq('id', requireId(body, 'shiftId')).maybeSingle<ShiftRow>())
  if (!shift) throw new Refusal(404, 'This shift is not one of yours.')
  // A late repetition must not end the patrol that has begun since.
  const timeLogId =
    shift.status === 'COMPLETED'
      ? await findTimeLog(caller, shift)
      : await closeShift(caller.id, body, {
          timezone: typeof body.timezone === 'string' ? body.timezone : null,
          startTime: Date.parse(shift.start_time),
        })
  return { success: true, timeLogId: timeLogId ?? undefined }
}

async function endForMember(body: Body, request: Request): Promise<object> {
  const { client, organizationId } = await requireAdmin(request)
  checkClaim(body, 'organizationId', organizationId)
  const members = client.from('profiles').select('id').eq('organization_id', organizationId)
  const member = unwrap(await members.eq('id', requireId(body, 'targetUserId')).maybeSingle<{ id: string }>())
  if (!member) throw new Refusal(404, 'This person is not a member of your organization.')
  await closeShift(member.id, body)
  return { success: true }
}

/** An end that cannot be, by a phone whose clock was set back, must not cost the officer the hours: then it is now. */
async function closeShift(
  userId: string,
  { shiftEndTime }: Body,
  { timezone = null, startTime = 0 }: { timezone?: string | null; startTime?: number } = {},
): Promise<string | null> {
  const now = Date.now()
  const end = typeof shiftEndTime === 'number' && shiftEndTime > startTime ? Math.min(shiftEndTime, now) : now
  return unwrap(
    await createServiceClient().rpc('close_shift', {
      p_user_id: userId,
      p_end: new Date(end).toISOString(),
      p_timezone: timezone,
    }),
  )
}

async function findTimeLog({ id, client }: Caller, shift: ShiftRow): Promise<string | undefined> {
  const logs = client.from('time_logs').select('id').eq('user_id', id)
  return unwrap(await logs.eq('start_time', shift.start_time).maybeSingle<{ id: string }>())?.id
}
