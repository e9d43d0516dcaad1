import type { SupabaseClient } from '@supabase/supabase-js'
import { beforeAll, beforeEach, expect, test } from 'vitest'
import { backend, signedInClient } from '../../src/testing/backend'
import { postFunction } from '../../src/testing/functions'
import { addSite, findPerson, readRow } from '../../src/testing/rows'

const HOUR_MS = 3_600_000

let officer: { id: string; organizationId: string }
let officerClient: SupabaseClient
let siteId: string

beforeAll(async () => {
  officer = await findPerson('officer')
  officerClient = await signedInClient('officer')
  siteId = await addSite(officer.organizationId, 'Harbour')
})

beforeEach(async () => {
  for (const table of ['guards', 'shifts', 'time_logs', 'shift_reports']) await backend.sql(`delete from ${table}`)
})

/** Puts the officer on patrol; resolves to the id of the shift. */
async function startShift(hoursAgo: number): Promise<string> {
  const start = new Date(Date.now() - hoursAgo * HOUR_MS)
  await backend.sql(
    `insert into guards (user_id, status, shift_start_time, site_id) values ($1, 'ON_PATROL', $2, $3)
     on conflict (user_id) do update set status = 'ON_PATROL', shift_start_time = $2, site_id = $3`,
    [officer.id, start, siteId],
  )
  const shift = await readRow<{ id: string }>(
    'insert into shifts (user_id, start_time, site_id) values ($1, $2, $3) returning id',
    [officer.id, start, siteId],
  )
  return shift.id
}

const readStatus = async () =>
  (await readRow<{ status: string }>('select status from guards where user_id = $1', [officer.id])).status
const readHours = () =>
  backend.sql('select id, round(extract(epoch from end_time - start_time) / 3600)::int as hours from time_logs')

test('an officer ends the own shift once, at the latest now', async () => {
  const body = {
    shiftId: await startShift(5),
    organizationId: officer.organizationId,
    shiftEndTime: Date.now() + 20 * HOUR_MS,
    timezone: 'America/Los_Angeles',
  }
  const { body: answer } = await postFunction('end-shift', body, officerClient)
  expect(await readHours()).toEqual([{ id: answer.timeLogId, hours: 5 }])
  expect(answer.success).toBe(true)
  expect(await readStatus()).toBe('OFF_DUTY')

  // The repetition comes when the next patrol is under way.
  await startShift(1)
  expect((await postFunction('end-shift', body, officerClient)).body).toEqual(answer)
  expect(await readStatus()).toBe('ON_PATROL')
})

test('a report that claims a later end than now adds no hours', async () => {
  const shiftId = await startShift(5)
  await backend.sql(
    `insert into shift_reports (guard_id, status, date, shift_start_time, shift_end_time, updated_at)
     select user_id, 'COMPLETED', start_time, start_time, now() + interval '7 hours', start_time from shifts`,
  )
  await postFunction('end-shift', { shiftId }, officerClient)
  expect(await readHours()).toMatchObject([{ hours: 5 }])
})

test.each([
  ['was set back behind the start', { start: 5, recorded: 0, end: 24 }],
  ['was set back during the shift', { start: 5, recorded: 5, end: 3 }],
  ['ran ahead all the time', { start: 3, recorded: 5, end: -2 }],
])('a phone whose clock %s does not cost the officer any hours', async (_, hoursAgo) => {
  const shiftId = await startShift(hoursAgo.start)
  await backend.sql(`update shifts set created_at = now() - $1 * interval '1 hour'`, [hoursAgo.recorded])
  await postFunction('end-shift', { shiftId, shiftEndTime: Date.now() - hoursAgo.end * HOUR_MS }, officerClient)
  expect(await readHours()).toMatchObject([{ hours: 5 }])
})

test.each([
  ['reports', 4, false],
  ['is silent', 30, true],
])(
  'an administrator ends the patrol of a member whose phone %s, and finds its report at once',
  async (_, ago, silent) => {
    await startShift(5)
    const { organizationId } = officer
    await backend.sql("update guards set updated_at = now() - $1 * interval '1 minute' where user_id = $2", [
      ago,
      officer.id,
    ])
    const body = { targetUserId: officer.id, organizationId, shiftEndTime: Date.now() - 2 * HOUR_MS }
    const { body: answer } = await postFunction('end-shift', body, await signedInClient('admin'))
    expect(answer).toEqual({ success: true })
    expect(await readHours()).toMatchObject([{ hours: 3 }])
    const report = await readRow('select is_plain, duration_hours, summary from shift_reports')
    expect(report).toMatchObject({ is_plain: true, duration_hours: 3 })
    expect(String(report.summary).includes('may still change')).toBe(silent)
  },
)

test('nobody ends the shift of a stranger', async () => {
  const shiftId = await startShift(1)
  const { organizationId } = officer
  const stranger = await findPerson('otherAdmin')
  const attempts = [
    ['otherOfficer', { shiftId }],
    ['otherOfficer', { shiftId, organizationId }],
    ['officer', { shiftId, organizationId: stranger.organizationId }],
    ['officer', { targetUserId: officer.id, organizationId }],
    ['officer', { shiftId: 'none' }],
    ['otherAdmin', { targetUserId: officer.id }],
    ['otherAdmin', { targetUserId: officer.id, organizationId }],
  ] as const
  for (const [person, body] of attempts) {
    const answer = await postFunction('end-shift', body, await signedInClient(person))
    expect(answer).toEqual({ status: 200, body: { success: false, error: expect.any(String) } })
  }
  expect((await postFunction('end-shift', { shiftId })).status).toBe(401)
  expect(await readStatus()).toBe('ON_PATROL')
})
