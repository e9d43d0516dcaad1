import { describe, expect, it } from 'vitest'
import { backend, signedInClient } from '../../src/testing/backend'
import { postFunction } from '../../src/testing/functions'
import { wait } from '../../src/utils/wait'

const OTHER_AGENCY = 'a1000000-0000-4000-8000-000000000002'
const OFFICER = 'b0000000-0000-4000-8000-000000000002'
const STRANGER = 'b0000000-0000-4000-8000-000000000007'

describe('Scheduled reports', () => {
  // 16 stands for 8:00 AM in Los Angeles: the editor shows the hour that 16:00 UTC has there in winter.
  it.each([
    ['daily, later today', 'daily', {}, '2026-03-02T12:00Z', '2026-03-02T16:00:00Z'],
    ['daily, tomorrow, after the clock changed', 'daily', {}, '2026-03-07T17:00Z', '2026-03-08T15:00:00Z'],
    ['weekly', 'weekly', { day_of_week: 0 }, '2026-03-02T12:00Z', '2026-03-08T15:00:00Z'],
    ['weekly, unknown day counts as Monday', 'weekly', { day_of_week: 9 }, '2026-03-03T12:00Z', '2026-03-09T15:00:00Z'],
    [
      'monthly, held to the length of the month',
      'monthly',
      { day_of_month: 31 },
      '2026-02-01T12:00Z',
      '2026-02-28T16:00:00Z',
    ],
    ['monthly, next month', 'monthly', { day_of_month: 1 }, '2026-02-01T17:00Z', '2026-03-01T16:00:00Z'],
    // Moved to a later hour, and from the first to the middle of the month.
    ['with a new day to tell', 'daily', { told_day: '2026-03-02' }, '2026-03-02T12:00Z', '2026-03-03T16:00:00Z'],
    [
      'with the day on which the last one went out',
      'weekly',
      { told_day: '2026-03-01', told_at: '2026-03-01T16:00Z' },
      '2026-03-01T20:00Z',
      '2026-03-02T16:00:00Z',
    ],
    [
      'with a new month to tell',
      'monthly',
      { day_of_month: 15, told_day: '2026-02-28' },
      '2026-03-02T12:00Z',
      '2026-04-15T15:00:00Z',
    ],
    ['paused', 'daily', { is_active: false }, '2026-03-02T12:00Z', null],
  ])('%s', async (_, frequency, changes, since, expected) => {
    const schedule = { frequency, timezone: 'America/Los_Angeles', hour_of_day: 16, is_active: true, ...changes }
    const [row] = await backend.sql<{ slot: string | null }>(
      'select app.next_report_slot(jsonb_populate_record(null::scheduled_reports, $1::jsonb), $2) as slot',
      [JSON.stringify(schedule), since],
    )
    expect(row?.slot && new Date(row.slot)).toEqual(expected && new Date(expected))
  })

  it('are taken once when due, and saving another field does not skip one', async () => {
    const admin = await signedInClient('admin')
    await backend.sql(
      "update scheduled_reports set next_scheduled_at = now() - interval '1 minute' where name = 'Payroll hours'",
    )
    await admin
      .from('scheduled_reports')
      .update({ recipients: ['a@demo.test'], send_count: 99 })
      .eq('name', 'Payroll hours')
    const claim = () =>
      backend.sql('select name, send_count, next_scheduled_at < now() as due from claim_due_reports()')
    expect(await claim()).toEqual([{ name: 'Payroll hours', send_count: 3, due: true }])
    expect(await claim()).toEqual([])
  })

  it('of several agencies take turns', async () => {
    await backend.sql(
      `with agencies as (insert into organizations (name) values ('Large'), ('Small') returning id, name)
       insert into scheduled_reports (organization_id, name, report_type, frequency)
       select id, name, 'shift_summary', 'daily' from agencies, generate_series(1, case name when 'Large' then 3 else 1 end)`,
    )
    await backend.sql(
      `update scheduled_reports set next_scheduled_at = now() - case name when 'Large' then interval '1 hour' else '0' end
       where name in ('Large', 'Small')`,
    )
    const names: unknown[] = []
    for (let n = 0; n < 4; n++) {
      // The clock of the local database counts milliseconds.
      await wait(2)
      names.push((await backend.sql('select name from claim_due_reports(1)'))[0]?.name)
    }
    expect(names).toEqual(['Large', 'Small', 'Large', 'Large'])
  })

  it.each([
    ['one that goes on where the last one ended comes as the newest slot', 22, 0],
    ['the first of all comes as the oldest', null, 21],
  ])('that were missed for weeks come once: %s', async (_, toldDaysAgo, expected) => {
    await backend.sql(
      `update scheduled_reports set frequency = 'daily', timezone = 'UTC', hour_of_day = 0,
         told_day = current_date - $1::integer
       where name = 'Payroll hours'`,
      [toldDaysAgo],
    )
    await backend.sql(
      `update scheduled_reports set next_scheduled_at = date_trunc('day', now(), 'UTC') - interval '21 days'
       where name = 'Payroll hours'`,
    )
    const claim = () =>
      backend.sql('select extract(day from now() - next_scheduled_at)::integer as "daysAgo" from claim_due_reports()')
    expect([await claim(), await claim()]).toEqual([[{ daysAgo: expected }], []])
  })
})

it('Jobs do what is due, once', async () => {
  await backend.sql('select run_jobs()')
  await backend.sql(
    `insert into shifts (user_id, site_id, start_time, hard_limit_minutes, override_until)
     select $1, null, now() - interval '5 hours', minutes, override_until
     from (values
       (280, null::timestamptz), (290, null), (280, now() + interval '1 hour'), (280, now() - interval '10 minutes')
     ) s (minutes, override_until)`,
    [STRANGER],
  )
  await backend.sql(
    `with patrol as (
       insert into shifts (user_id, start_time) values ($1, now() - interval '30 hours') returning *
     )
     update guards g set status = 'INCIDENT', shift_start_time = patrol.start_time, updated_at = now() - interval '25 hours'
     from patrol where g.user_id = patrol.user_id`,
    [OFFICER],
  )
  await backend.sql(
    "update invitations set status = 'pending', expires_at = now() where email = 'jordan.blake@demo.test'",
  )
  await backend.sql(
    `update organizations set
    session_settings = '{"idle_timeout_minutes": "broken", "session_timeout_minutes": 600}' where id = $1`,
    [OTHER_AGENCY],
  )
  await backend.sql(
    `insert into user_sessions (user_id, created_at, last_active_at) values
       ($1, now() - interval '2 hours', now() - interval '66 minutes'), ($1, now() - interval '2 hours', now() - interval '64 minutes')`,
    [STRANGER],
  )
  // Nobody is signed out on patrol.
  const patrolling = await signedInClient('otherAdmin')
  await backend.sql(
    "insert into guards (user_id, status) select id, 'INCIDENT' from profiles where email = 'admin@other.test'",
  )
  await backend.sql("update auth.sessions set created_at = now() - interval '2 days'")
  await backend.sql(
    `insert into user_sessions (user_id, created_at, last_active_at, auth_session_id)
     select s.user_id, s.created_at, s.created_at, s.id from auth.sessions s join guards g on g.user_id = s.user_id`,
  )
  const [first] = await backend.sql<{ run_jobs: object }>('select run_jobs()')
  expect(first?.run_jobs).toEqual({
    closed_patrols: 1,
    locked_shifts: 1,
    expired_invitations: 1,
    ended_sessions: 1,
  })
  expect((await patrolling.auth.getUser()).error).toBeNull()
  const [hours] = await backend.sql(
    `select round(extract(epoch from end_time - start_time) / 3600) as hours, metadata ->> 'autoEnded' as automatic
     from time_logs where user_id = $1 order by created_at desc limit 1`,
    [OFFICER],
  )
  expect(hours).toEqual({ hours: '5', automatic: 'true' })
  const [second] = await backend.sql<{ run_jobs: object }>('select run_jobs()')
  expect(new Set(Object.values(second?.run_jobs ?? {}))).toEqual(new Set([0]))
})

it('A watch whose phone slept from its first minute leaves hours to correct', async () => {
  await backend.sql(
    `with patrol as (
       insert into shifts (user_id, start_time) values ($1, now() - interval '25 hours') returning *
     )
     update guards g set status = 'ON_PATROL', shift_id = patrol.id, shift_start_time = patrol.start_time,
       updated_at = patrol.start_time
     from patrol where g.user_id = patrol.user_id`,
    [OFFICER],
  )
  await backend.sql('select run_jobs()')
  expect(
    await backend.sql(
      `select extract(epoch from end_time - start_time)::integer as seconds
       from time_logs where user_id = $1 order by created_at desc limit 1`,
      [OFFICER],
    ),
  ).toEqual([{ seconds: 60 }])
})

it('Jobs set the end of a sign-in an hour before, also where a new limit is already over', async () => {
  const settings = { session_timeout_minutes: 480, idle_timeout_minutes: 1440 }
  await backend.sql('update organizations set session_settings = $1 where id = $2', [settings, OTHER_AGENCY])
  await backend.sql('delete from user_sessions')
  await backend.sql(
    `insert into user_sessions (user_id, created_at, browser)
     select $1, now() - age::interval, age from unnest(array['6 hours', '7 hours', '3 days']) age`,
    [STRANGER],
  )
  const run = async () =>
    (await backend.sql<{ ended: number }>("select run_jobs() -> 'ended_sessions' as ended"))[0]?.ended
  expect(await run()).toBe(0)
  const ends =
    'select browser, round(extract(epoch from sign_out_at - now()) / 60) as minutes from user_sessions order by 1'
  expect(await backend.sql(ends)).toEqual([
    { browser: '3 days', minutes: '70' },
    { browser: '6 hours', minutes: null },
    { browser: '7 hours', minutes: '60' },
  ])
  await backend.sql("update user_sessions set sign_out_at = sign_out_at - interval '65 minutes'")
  expect(await run()).toBe(1)

  // A patrol outlasts the limit: its officer gets the same notice after it.
  const setStatus = (status: string) =>
    backend.sql(
      `insert into guards (user_id, status, shift_start_time) values ($1, $2, now())
       on conflict (user_id) do update set status = excluded.status, updated_at = now()`,
      [STRANGER, status],
    )
  const readNotice = async () => {
    await run()
    return (await backend.sql("select sign_out_at > now() as notice from user_sessions where browser = '3 days'"))[0]
  }
  await backend.sql("update user_sessions set is_active = true where browser = '3 days'")
  await setStatus('ON_PATROL')
  expect(await readNotice()).toEqual({ notice: null })
  await setStatus('OFF_DUTY')
  expect(await readNotice()).toEqual({ notice: true })
})

it('Jobs delete messages after a month', async () => {
  await backend.sql(
    `insert into outbox (kind, payload, key, created_at)
     select 'email', '{}', age, now() - age::interval from unnest(array['29 days', '31 days']) age`,
  )
  await backend.sql('select run_jobs()')
  expect(await backend.sql("select key from outbox where key like '% days'")).toEqual([{ key: '29 days' }])
})

it('Jobs go on past the odd records that phones can write', async () => {
  const officer = await signedInClient('officer')
  const start_time = new Date(Date.now() - 86_400_000).toISOString()
  const endless = { user_id: OFFICER, start_time, hard_limit_minutes: 2 ** 31 - 1 }
  expect((await officer.from('shifts').insert(endless)).error?.code).toBe('42501')

  const timeless = { status: 'ON_PATROL', shift_start_time: null }
  const { count } = await officer.from('guards').update(timeless, { count: 'exact' }).eq('user_id', OFFICER)
  expect(count).toBe(1)
  await backend.sql("update guards set updated_at = now() - interval '2 days' where user_id = $1", [OFFICER])
  await backend.sql("insert into shifts (user_id, start_time) values ($1, now() - interval '2 days')", [STRANGER])
  const [jobs] = await backend.sql<{ run_jobs: object }>('select run_jobs()')
  expect(jobs?.run_jobs).toMatchObject({ locked_shifts: 1, closed_patrols: 1 })
})

it('An agency whose old data cannot be deleted stops neither the others nor the reports', async () => {
  await backend.sql(
    `update organizations set data_retention_settings = '{"enabled": true, "auto_delete": true, "log_entries_days": "many"}'`,
  )
  const keeping = '{"enabled": true, "auto_delete": false}'
  await backend.sql("insert into organizations (name, data_retention_settings) values ('Keeps All', $1)", [keeping])
  await backend.sql("update scheduled_reports set next_scheduled_at = now() where name = 'Payroll hours'")
  await backend.sql(`create function refuse() returns trigger language plpgsql as
    $$ begin if old.id = '${OTHER_AGENCY}' then raise 'Broken'; end if; return new; end $$`)
  await backend.sql('create trigger refuse before update on organizations for each row execute function refuse()')
  const [{ agencies } = { agencies: 0 }] = await backend.sql<{ agencies: number }>(
    "select count(*)::integer as agencies from organizations where name <> 'Keeps All'",
  )
  const { status, body } = await postFunction('run-jobs', {}, backend.serviceKey)
  expect([status, body]).toEqual([
    200,
    expect.objectContaining({ cleaned_organizations: agencies - 1, sent_reports: 1 }),
  ])
  await backend.sql('drop function refuse cascade')

  // Nor does a failure of the jobs themselves.
  await backend.sql("update scheduled_reports set next_scheduled_at = now() where name = 'Payroll hours'")
  await backend.sql('alter function run_jobs rename to run_no_jobs')
  expect((await postFunction('run-jobs', {}, backend.serviceKey)).status).toBe(500)
  await backend.sql('alter function run_no_jobs rename to run_jobs')
  expect(await backend.sql('select from claim_due_reports()')).toEqual([])
})
