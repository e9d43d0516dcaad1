/*
 * Checks, against a real database, what becomes of an officer's shifts, hours and reports when a
 * shift ends. Tests set up rows as the backend, act through `closeShift` or through the officer's
 * own signed-in client, and then read the resulting rows back, mostly with `timeLogs`. They share
 * one officer and one site, and `beforeEach` empties three tables but not `shift_reports`, so
 * reports outlive the test that filed them. The deletion test has to stay last, because it removes
 * the profile the others rely on and nothing here restores it.
 */
import { beforeEach, expect, test } from 'vitest'
import { backend, signedInClient } from '../../src/testing/backend'

const [person] = await backend.sql<{ id: string; organization: string }>(
  `select id, organization_id as organization from profiles where email = 'officer@demo.test'`,
)
const officer = person?.id
/**
 * One id for the whole run, so the site is inserted before the first test and `on conflict do
 * nothing` skips it before the later ones.
 */
const site = crypto.randomUUID()

beforeEach(async () => {
  for (const table of ['guards', 'shifts', 'time_logs']) {
    await backend.sql(`delete from ${table} where user_id = $1`, [officer])
  }
  await backend.sql(
    `insert into sites (id, organization_id, name, timezone) values ($1, $2, 'Harbour', 'Asia/Tokyo')
     on conflict do nothing`,
    [site, person?.organization],
  )
})

test('every open shift ends once, a forgotten one where the next began', async () => {
  await startPatrol('2026-03-02T18:00Z')
  // LOCKED counts as open too: this shift has no end yet and must be closed along with the ACTIVE
  // one.
  await startShift('2026-03-01T02:00Z', 'LOCKED')
  await startShift('2026-03-02T18:00Z', 'ACTIVE')

  const closed = await closeShift('2026-03-03T02:00Z')
  // Closing again three hours later must return the same id and leave the 8 hours below as they
  // are.
  expect(await closeShift('2026-03-03T05:00Z')).toBe(closed)

  // The forgotten shift runs from 02:00Z on 1 March to 18:00Z on 2 March, where the next begins:
  // 40 hours. The second starts at 18:00Z on 2 March, which is 03:00 on 3 March in Tokyo, hence
  // its date.
  expect(await timeLogs()).toEqual([
    // The date is the one where the officer worked.
    { date: '2026-03-01', hours: 40, metadata: { siteName: 'Harbour' } },
    { date: '2026-03-03', hours: 8, metadata: { siteName: 'Harbour' } },
  ])
  // The left join keeps a shift that has no SHIFT_END event, so it would show up with `ends` 0
  // instead of dropping out of the result.
  const events = await backend.sql(
    `select s.status, count(e.id)::int as ends, bool_and(e.timestamp = s.end_time) as timely
     from shifts s left join shift_events e on e.shift_id = s.id and event_type = 'SHIFT_END'
     where user_id = $1 group by s.id`,
    [officer],
  )
  expect(events).toEqual(Array(2).fill({ status: 'COMPLETED', ends: 1, timely: true }))
  const [guard] = await backend.sql('select status, shift_start_time, site_id from guards where user_id = $1', [
    officer,
  ])
  expect(guard).toEqual({ status: 'OFF_DUTY', shift_start_time: null, site_id: null })
})

// No row goes into `shifts` here, so the hours can come only from the start time on the guard. 50
// seconds must leave no time log at all, not one of 0 hours.
test.each([
  [50, []],
  [5 * 3600, [{ hours: 5 }]],
])('a patrol of %i s that names no shift leaves the hours of one', async (seconds, expected) => {
  const client = await signedInClient('officer')
  const claim = { user_id: officer, status: 'ON_PATROL', shift_start_time: new Date(Date.now() - seconds * 1000) }
  await client.from('guards').insert(claim).throwOnError()
  await closeShift(new Date().toISOString())
  expect(await timeLogs()).toMatchObject(expected)
  expect(await timeLogs()).toHaveLength(expected.length)
})

test('an officer who goes off duty has the hours, should the phone come no further', async () => {
  const start = new Date(Date.now() - 5 * 3_600_000).toISOString()
  await startPatrol(start)
  await startShift(start, 'ACTIVE')
  const client = await signedInClient('officer')
  // `closeShift` is not called: this update alone has to produce the hours.
  await client.from('guards').update({ status: 'OFF_DUTY' }).eq('user_id', officer)
  expect(await timeLogs()).toMatchObject([{ hours: 5 }])
})

test.each(['after', 'before'])(
  'a night without a network counts whole when its report comes %s the end',
  async (when) => {
    const start = '2026-03-02T18:00:00Z'
    const client = await signedInClient('officer')
    const fileReport = async () => {
      const report = { guard_id: officer, status: 'COMPLETED', date: '2026-03-03', shift_start_time: start }
      // `beforeEach` does not run between rounds of the loop below, nor does it clear reports, so
      // the one from the previous round has to go first.
      await backend.sql('delete from shift_reports where guard_id = $1', [officer])
      const { error } = await client.from('shift_reports').insert({ ...report, shift_end_time: '2026-03-03T02:00:00Z' })
      expect(error).toBeNull()
    }
    // The phone was last heard a few seconds after the start, or minutes; or the office ended the shift in the morning.
    const ends = ['2026-03-02T18:00:20Z', '2026-03-02T18:05:00Z', ...(when === 'after' ? ['2026-03-03T07:00:00Z'] : [])]
    // The report has to win in both directions: an end 20 seconds after the start grows to 8
    // hours, and the one at 07:00Z, 13 hours after it, shrinks to 8.
    for (const end of ends) {
      for (const table of ['guards', 'shifts', 'time_logs']) await backend.sql(`delete from ${table}`)
      await startPatrol(start)
      await startShift(start, 'ACTIVE')
      if (when === 'before') await fileReport()
      await closeShift(end)
      if (when === 'after') await fileReport()
      expect(await timeLogs()).toMatchObject([{ date: '2026-03-03', hours: 8 }])
    }
  },
)

test('hours that somebody else ended while the phone was silent are marked until its report comes', async () => {
  const hoursAgo = (hours: number) => new Date(Date.now() - hours * 3_600_000).toISOString()
  const start = hoursAgo(8)
  await startPatrol(start)
  await startShift(start, 'ACTIVE')
  // Sets the guard's last update four hours back, so that the end given now falls long after it.
  await backend.sql('update guards set updated_at = $1 where user_id = $2', [hoursAgo(4), officer])
  await closeShift(new Date().toISOString())
  expect(await timeLogs()).toMatchObject([{ hours: 8, metadata: { unheardEnd: true } }])
  const client = await signedInClient('officer')
  const times = { shift_start_time: start, shift_end_time: hoursAgo(3) }
  const report = { guard_id: officer, status: 'COMPLETED', date: start.slice(0, 10), ...times }
  await client.from('shift_reports').insert(report).throwOnError()
  // `toEqual` also proves that `unheardEnd` is gone from the metadata. The date depends on the
  // hour at which the test runs, so any value will do.
  expect(await timeLogs()).toEqual([{ date: expect.anything(), hours: 5, metadata: { siteName: 'Harbour' } }])
})

test('who ends a shift again, after a lost answer, is paid until then, once that is approved too', async () => {
  const minutesAgo = (minutes: number) => new Date(Date.now() - minutes * 60_000).toISOString()
  const client = await signedInClient('officer')
  const times = { shift_start_time: minutesAgo(200), shift_end_time: minutesAgo(9) }
  await startShift(times.shift_start_time, 'ACTIVE')
  const report = { guard_id: officer, status: 'COMPLETED', date: '2026-03-03', ...times }
  await client.from('shift_reports').insert(report).throwOnError()
  await closeShift(times.shift_end_time)
  const end = minutesAgo(4)
  // Finds the report by its start, which is exact to the millisecond and so tells it from reports
  // of other tests.
  const saveEnd = (shift_end_time: string) =>
    client
      .from('shift_reports')
      .update({ shift_end_time })
      .eq('shift_start_time', times.shift_start_time)
      .throwOnError()
  const readHours = () => backend.sql('select status, end_time from time_logs where user_id = $1', [officer])
  await saveEnd(end)
  expect(await readHours()).toEqual([{ status: 'PENDING', end_time: end }])
  await backend.sql("update time_logs set status = 'APPROVED'")
  // Half a minute more changes nothing: the approval and the approved end both stand. The three
  // minutes more that follow move the end and put the hours back to PENDING.
  await saveEnd(minutesAgo(3.5))
  expect(await readHours()).toEqual([{ status: 'APPROVED', end_time: end }])
  const last = minutesAgo(1)
  await saveEnd(last)
  expect(await readHours()).toEqual([{ status: 'PENDING', end_time: last }])
})

test('who ends a watch on a deaf phone after the next one has begun elsewhere is paid no hour twice', async () => {
  const minutesAgo = (minutes: number) => new Date(Date.now() - minutes * 60_000).toISOString()
  const client = await signedInClient('officer')
  const left = minutesAgo(120)
  await startShift(minutesAgo(200), 'COMPLETED')
  // Matches every shift of the officer, so it must run before the second one is inserted, or that
  // one would get an end too.
  await backend.sql('update shifts set end_time = $1 where user_id = $2', [left, officer])
  await startShift(left, 'ACTIVE')
  const report = { guard_id: officer, status: 'COMPLETED', date: '2026-03-03', shift_start_time: minutesAgo(200) }
  const [first] = await backend.sql('select id from shifts where user_id = $1 order by start_time limit 1', [officer])
  // Claims 140 minutes, 2.33 hours, though the next watch began after 80. Both the report and the
  // time log must stop there, at 1.33 hours, and a later update must not stretch them.
  const sent = { ...report, shift_id: first?.id, shift_end_time: minutesAgo(60), duration_hours: 2.33 }
  await client.from('shift_reports').insert(sent).throwOnError()
  // The inner join leaves out reports whose shift has no time log, such as those of earlier tests.
  const readEnds = () =>
    backend.sql(
      'select r.shift_end_time, r.duration_hours::float, t.end_time from shift_reports r join time_logs t using (shift_id)',
    )
  const whole = [{ shift_end_time: left, duration_hours: 1.33, end_time: left }]
  expect(await readEnds()).toEqual(whole)
  await client
    .from('shift_reports')
    .update({ shift_end_time: minutesAgo(30) })
    .eq('shift_id', first?.id)
    .throwOnError()
  expect(await readEnds()).toEqual(whole)
})

test('a phone whose clock ran ahead without a line makes no report longer than its watch', async () => {
  // Takes signed minutes, unlike `minutesAgo`: -60 is an hour ago and 40 lies in the future.
  const at = (minutes: number) => new Date(Date.now() + minutes * 60_000).toISOString()
  await startShift(at(-60), 'ACTIVE')
  const times = { shift_start_time: at(-60), shift_end_time: at(40), duration_hours: 1.67 }
  const client = await signedInClient('officer')
  const report = { guard_id: officer, status: 'COMPLETED', date: at(-60), ...times }
  await client.from('shift_reports').insert(report).throwOnError()
  const stored = await backend.sql('select duration_hours from shift_reports order by shift_start_time desc limit 1')
  // The report claims 100 minutes, 1.67 hours, but only 60 have passed since the start, so 1 is
  // stored.
  expect(stored).toEqual([{ duration_hours: 1 }])
})

test('a deleted person leaves the records of the agency, but no name and no open patrol', async () => {
  await startPatrol('2026-03-02T18:00Z')
  await startShift('2026-03-02T18:00Z', 'ACTIVE')
  await backend.sql(
    `insert into shift_reports (guard_id, guard_name, status, date, shift_start_time)
     values ($1, 'Olu', 'PENDING', '2026-03-02', '2026-03-02')`,
    [officer],
  )
  const client = await signedInClient('officer')
  // A delete that matches no row raises no error, so the exact count is what proves the profile
  // went.
  const { count } = await client.from('profiles').delete({ count: 'exact' }).eq('id', officer)
  expect(count).toBe(1)

  expect(await timeLogs()).toMatchObject([{ metadata: { siteName: 'Harbour', autoEnded: true } }])
  // The shift is still found by `user_id`; only its `profile_ref` is emptied.
  const [shift] = await backend.sql('select status, profile_ref from shifts where user_id = $1', [officer])
  expect(shift).toEqual({ status: 'COMPLETED', profile_ref: null })
  // `distinct` folds all the officer's reports into one row, so a single report that kept another
  // name would fail the test.
  const names = await backend.sql('select distinct guard_name as name from shift_reports where guard_id = $1', [
    officer,
  ])
  expect(names).toEqual([{ name: 'Deleted Officer' }])
  const [entry] = await backend.sql(`select * from audit_logs where action = 'data_deleted' and resource_id = $1`, [
    officer,
  ])
  expect(entry).toMatchObject({ organization_id: person?.organization, actor_id: officer, resource_type: 'user_data' })
})

async function startPatrol(start: string): Promise<void> {
  await backend.sql(
    `insert into guards (user_id, status, shift_start_time, site_id, site_name) values ($1, 'ON_PATROL', $2, $3, 'Harbour')`,
    [officer, start, site],
  )
}

async function startShift(start: string, status: string): Promise<void> {
  await backend.sql('insert into shifts (user_id, start_time, status, site_id) values ($1, $2, $3, $4)', [
    officer,
    start,
    status,
    site,
  ])
}

/**
 * No call here passes a zone, so the Tokyo dates expected above cannot come from the caller.
 */
async function closeShift(end: string, zone: string | null = null): Promise<string | null> {
  const [result] = await backend.sql<{ id: string | null }>('select close_shift($1, $2, $3) as id', [
    officer,
    end,
    zone,
  ])
  return result?.id ?? null
}

async function timeLogs() {
  // The cast to int rounds to the nearest hour, which absorbs the moments that pass between
  // computing a start and closing the shift. Sorting by start gives the expected arrays a fixed
  // order.
  return backend.sql(
    `select date::text, (extract(epoch from end_time - start_time) / 3600)::int as hours, metadata
     from time_logs where user_id = $1 order by start_time`,
    [officer],
  )
}
