/*
 * Checks both ways a silent patrol is ended: by the officer's own device, which writes the hours,
 * the shift and the status itself, and by an administrator, who asks the server. Each test starts
 * signed in as the officer with empty tables, leaves a patrol of a chosen silence, runs the
 * clean-up with a limit of 24 hours and mostly compares the rows left behind.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { backend, interceptRequests, signIn } from '../testing/backend'
import { readRow } from '../testing/rows'
import { checkAndCleanupUserOrphanedShift, cleanupOrphanedShifts } from './orphanedShiftService'

let officerId: string

beforeEach(async () => {
  officerId = (await signIn('officer')).id
  for (const table of ['guards', 'shifts', 'time_logs']) await backend.sql(`delete from ${table}`)
})

/** A patrol of ten hours up to its last heartbeat, `silentHours` ago. */
async function leavePatrol(status: string, silentHours: number): Promise<void> {
  // The heartbeat is cut to the full hour, so 26 means a silence of 26 to 27 hours, and 22 stays
  // below 24 at any minute. The insert inside `with` runs although nothing reads from it.
  await backend.sql(
    `with beat as (select date_trunc('hour', now()) - $3 * interval '1 hour' as last),
       status as (
         insert into guards (user_id, status, shift_start_time, updated_at)
         select $1, $2, last - interval '10 hours', last from beat
       )
     insert into shifts (user_id, organization_id, start_time)
     select $1, p.organization_id, last - interval '10 hours' from beat, profiles p where p.id = $1`,
    [officerId, status, silentHours],
  )
}
const readState = async () => ({
  guards: await backend.sql('select status, shift_start_time from guards'),
  shifts: await backend.sql(`select status, (end_time - start_time)::text as length from shifts`),
  hours: await backend.sql(`select (end_time - start_time)::text as length from time_logs`),
})

it('ends a forgotten patrol with the hours up to its last heartbeat', async () => {
  await leavePatrol('INCIDENT', 26)
  // Cuts the last step, when hours and shift are already written. The next call does everything
  // again and must still leave a single row of hours.
  interceptRequests(({ url, method }) => (method === 'PATCH' && url.pathname.endsWith('/guards') ? 'cut' : undefined))
  expect(await checkAndCleanupUserOrphanedShift(officerId, 24)).toBe(false)

  interceptRequests(null)
  expect(await checkAndCleanupUserOrphanedShift(officerId, 24)).toBe(true)
  expect(await readState()).toEqual({
    guards: [{ status: 'OFF_DUTY', shift_start_time: null }],
    shifts: [{ status: 'COMPLETED', length: '10:00:00' }],
    hours: [{ length: '10:00:00' }],
  })
  expect(await checkAndCleanupUserOrphanedShift(officerId, 24)).toBe(false)
})

it('ends no running patrol because the date of its phone was wrong', async () => {
  await leavePatrol('ON_PATROL', 1)
  // With the clock three days ahead, the cut-off lies two days in the future and even a fresh
  // heartbeat looks too old. Only the second cut-off, taken after the backend has answered, spares
  // this patrol. Just `Date` is faked, so timers go on running.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 3 * 86_400_000 })
  expect(await checkAndCleanupUserOrphanedShift(officerId, 24)).toBe(false)
  vi.useRealTimers()
  expect(await readState()).toMatchObject({ guards: [{ status: 'ON_PATROL' }], hours: [] })
})

it('ends a patrol with its shift, also when a heartbeat comes in between', async () => {
  await leavePatrol('ON_PATROL', 26)
  // Replaces the status row with one that names its shift; start plus ten hours gives the same
  // last heartbeat as before.
  await backend.sql('delete from guards')
  await backend.sql(
    `insert into guards (user_id, status, shift_id, shift_start_time, updated_at)
     select user_id, 'ON_PATROL', id, start_time, start_time + interval '10 hours' from shifts`,
  )
  // As if the status were too new to be changed.
  interceptRequests(({ method, url }) =>
    method === 'PATCH' && url.pathname.endsWith('/guards') ? Response.json([]) : undefined,
  )
  // The status change never reaches the backend here, so OFF_DUTY has to come from closing the
  // shift's records.
  await checkAndCleanupUserOrphanedShift(officerId, 24)
  expect(await readState()).toMatchObject({ guards: [{ status: 'OFF_DUTY' }], shifts: [{ status: 'COMPLETED' }] })
})

it('leaves a patrol that was heard of in time', async () => {
  await leavePatrol('ON_PATROL', 22)
  expect(await checkAndCleanupUserOrphanedShift(officerId, 24)).toBe(false)
  expect(await readState()).toMatchObject({ guards: [{ status: 'ON_PATROL' }], hours: [] })
})

it("asks the server to end other people's forgotten patrols at their last heartbeat", async () => {
  await leavePatrol('ON_PATROL', 26)
  const { organization_id, updated_at } = await readRow<{ organization_id: string; updated_at: string }>(
    'select organization_id, updated_at from guards',
  )
  await signIn('admin')
  const asked: unknown[] = []
  // Read anew at each request, so the second run gets the later answer. As the request is answered
  // here, the patrol stays active and is found again.
  let answer: object = { error: 'Not now' }
  interceptRequests(({ url, body }) => {
    if (!url.pathname.endsWith('/end-shift')) return undefined
    asked.push(JSON.parse(String(body)))
    return Response.json(answer)
  })
  expect(await cleanupOrphanedShifts(24)).toEqual({ cleanedCount: 0, cleanedUserIds: [] })
  answer = { success: true }
  expect(await cleanupOrphanedShifts(24)).toEqual({ cleanedCount: 1, cleanedUserIds: [officerId] })
  // The second run's request: the shift ends at the last heartbeat, in milliseconds, not at the
  // time of the clean-up.
  expect(asked[1]).toEqual({
    organizationId: organization_id,
    targetUserId: officerId,
    shiftEndTime: new Date(updated_at).getTime(),
  })
})
