import { expect, test } from 'vitest'
import { backend, signedInClient } from '../../src/testing/backend'
import { addShift, findPerson } from '../../src/testing/rows'
import { describeUnrecordedEnd } from '../../src/utils/reports/unrecordedEnd'

const HOUR = 3_600_000

const [person] = await backend.sql<{ id: string }>("select id from profiles where email = 'officer@demo.test'")
const officer = person?.id
const [phone, office] = await Promise.all([signedInClient('officer'), signedInClient('admin')])

// The officer works in Tokyo, where it is the next day already.
const date = '2026-03-03'
const worked = { start_time: '2026-03-02T18:00:00.000Z', end_time: '2026-03-03T02:00:00.000Z' }
const corrected = { start_time: '2026-03-02T19:00:00.000Z', end_time: '2026-03-03T01:00:00.000Z' }

/** What reaches the server of one shift, from several sides and in any order. */
const steps = {
  // The phone was last heard five minutes after the start.
  close: () => backend.sql("select close_shift($1, '2026-03-02T18:05Z', null, true)", [officer]),
  // The phone writes the report first, and takes a moment for it.
  hours: () =>
    phone
      .from('time_logs')
      .upsert(
        { user_id: officer, date, ...worked, end_time: '2026-03-03T02:00:09.000Z' },
        { onConflict: 'shift_id', ignoreDuplicates: true },
      )
      .throwOnError(),
  report: () =>
    phone
      .from('shift_reports')
      .insert({
        guard_id: officer,
        status: 'COMPLETED',
        date,
        shift_start_time: worked.start_time,
        shift_end_time: worked.end_time,
        is_end_stated: true,
      })
      .throwOnError(),
  correction: () =>
    office
      .from('shift_reports')
      .update({
        is_corrected: true,
        corrected_at: new Date().toISOString(),
        original_shift_start_time: worked.start_time,
        shift_start_time: corrected.start_time,
        shift_end_time: corrected.end_time,
      })
      .eq('guard_id', officer)
      .throwOnError(),
}
type Step = keyof typeof steps

const finishChecks = () => backend.sql('select finish_report_check(shift_id, due_at) from app.unchecked_reports')

function ordersOf(all: Step[]): Step[][] {
  if (all.length === 0) return [[]]
  return all.flatMap((first) => ordersOf(all.filter((step) => step !== first)).map((rest) => [first, ...rest]))
}
const orders = ordersOf(['close', 'hours', 'report', 'correction']).filter(
  (order) => order.indexOf('report') < order.indexOf('correction'),
)

test.each([...orders, ...ordersOf(['close', 'hours', 'report'])].map((order) => [order.join(', '), order] as const))(
  'the paid hours are those of the report after %s',
  async (_, order) => {
    for (const table of ['guards', 'shifts', 'time_logs']) {
      await backend.sql(`delete from ${table} where user_id = $1`, [officer])
    }
    await backend.sql('delete from shift_reports where guard_id = $1', [officer])
    await backend.sql("insert into guards (user_id, status, shift_start_time) values ($1, 'ON_PATROL', $2)", [
      officer,
      worked.start_time,
    ])
    await backend.sql("insert into shifts (user_id, status, start_time) values ($1, 'ACTIVE', $2)", [
      officer,
      worked.start_time,
    ])
    for (const step of order) await steps[step]()

    const hours = await backend.sql(
      `select date::text, t.start_time, t.end_time, e.timestamp as event, t.metadata from time_logs t
       join shift_events e on e.shift_id = t.shift_id and e.event_type = 'SHIFT_END' where user_id = $1`,
      [officer],
    )
    const isCorrected = order.includes('correction')
    const times = isCorrected ? corrected : worked
    const metadata = isCorrected ? {} : { endStated: true }
    expect(hours).toEqual([{ date, ...times, event: times.end_time, metadata }])
  },
)

test('a report that waited on a phone ends its shift when the officer left, and not the patrol begun since', async () => {
  const person = await findPerson('officer')
  for (const table of ['guards', 'shifts']) await backend.sql(`delete from ${table} where user_id = $1`, [officer])
  const start = Date.now() - 10 * HOUR
  const [left, running] = [await addShift(person, start), await addShift(person, start + 9 * HOUR)]
  await backend.sql("insert into guards (user_id, status, shift_id) values ($1, 'ON_PATROL', $2)", [officer, running])
  const times = { shift_start_time: new Date(start), shift_end_time: new Date(start + 8 * HOUR) }
  const report = { guard_id: officer, shift_id: left, status: 'COMPLETED', date, ...times }
  await phone.from('shift_reports').insert(report).throwOnError()
  expect(await backend.sql('select id, status, end_time from shifts where user_id = $1 order by 2', [officer])).toEqual(
    [
      { id: running, status: 'ACTIVE', end_time: null },
      { id: left, status: 'COMPLETED', end_time: times.shift_end_time.toISOString() },
    ],
  )
  expect(await backend.sql('select status from guards where user_id = $1', [officer])).toEqual([
    { status: 'ON_PATROL' },
  ])
  expect(await backend.sql('select end_time from time_logs where shift_id = $1', [left])).toHaveLength(1)
})

test('hours whose end was stated, or far from the site, stay marked, whatever the officer sends afterwards', async () => {
  const [start, end] = [20, 10].map((minutes) => new Date(Date.now() - minutes * 60_000))
  const shift_id = await addShift(await findPerson('officer'), start?.getTime())
  const times = { shift_start_time: start, shift_end_time: end }
  const away = { end_location_verified: false, distance_from_site_at_end: 4500 }
  const report = { guard_id: officer, shift_id, status: 'COMPLETED', date, ...times, is_end_stated: true, ...away }
  await phone.from('shift_reports').insert(report).throwOnError()
  const denial = { shift_end_time: end, is_end_stated: false }
  const { data } = await phone.from('shift_reports').update(denial).match({ shift_id }).select('is_end_stated')
  expect(data, 'the report is still open').toEqual([{ is_end_stated: false }])
  expect(await backend.sql('select metadata from time_logs where shift_id = $1', [shift_id])).toEqual([
    { metadata: { endStated: true, endDistance: 4500 } },
  ])
  // The phone that had died is charged again.
  const later = { user_id: officer, shift_id, type: 'OBSERVATION', content: 'Gate shut', audience: 'both' }
  for (const minutes of [8, 2, 1]) {
    const timestamp = new Date(Date.now() - minutes * 60_000)
    await phone
      .from('log_entries')
      .insert({ ...later, timestamp })
      .throwOnError()
  }
  await finishChecks()
  expect(await backend.sql("select details from admin_alerts where type = 'SHIFT_EXTENDED'")).toEqual([
    { details: expect.stringContaining('went on after the end that was reported') },
  ])
})

test('the office hears of work that a silent phone brings after the hours were corrected', async () => {
  const minutesAgo = (minutes: number) => new Date(Date.now() - minutes * 60_000)
  const shift_id = await addShift(await findPerson('officer'), minutesAgo(300).getTime())
  await backend.sql('select close_shift($1, $2)', [officer, minutesAgo(100)])
  const times = { shift_start_time: minutesAgo(300), shift_end_time: minutesAgo(100) }
  await backend.sql(
    `insert into shift_reports (guard_id, shift_id, status, date, shift_start_time, shift_end_time, is_plain)
     values ($1, $2, 'COMPLETED', $3, $4, $5, true)`,
    [officer, shift_id, date, ...Object.values(times)],
  )
  const correction = { is_corrected: true, corrected_at: new Date(), shift_end_time: minutesAgo(200) }
  await office.from('shift_reports').update(correction).match({ shift_id }).throwOnError()
  const late = { user_id: officer, shift_id, type: 'OBSERVATION', content: 'Gate shut', audience: 'both' }
  const readAlerts = () =>
    backend.sql(
      "select details, occurred_at from admin_alerts where metadata ->> 'shiftId' = $1 order by occurred_at",
      [shift_id],
    )
  const details = expect.stringContaining('went on after the end of your corrected hours')
  const told = []
  // The phone sends them one after the other, and finds another line later.
  for (const times of [[150, 110, 70], [30]].map((minutes) => minutes.map(minutesAgo))) {
    for (const timestamp of times)
      await phone
        .from('log_entries')
        .insert({ ...late, timestamp })
        .throwOnError()
    await finishChecks()
    told.push({ details, occurred_at: times.at(-1)?.toISOString() })
    expect(await readAlerts()).toEqual(told)
  }
})

test('the report of a shift that nobody recorded is taken, though its site has been deleted', async () => {
  const shift_start_time = new Date(Date.now() - 7_200_000).toISOString()
  const report = { guard_id: officer, status: 'COMPLETED', date, shift_start_time, site_name: 'Old Mill' }
  const site_id = crypto.randomUUID()
  const { error } = await phone.from('shift_reports').insert({ ...report, site_id })
  expect(error).toBeNull()
})

test('a shift of seconds is paid once its times are corrected', async () => {
  const [start, end] = ['2026-04-04T02:00:00.000Z', '2026-04-04T02:00:40.000Z']
  const shift = { user_id: officer, status: 'ACTIVE', start_time: start }
  await phone.from('shifts').insert(shift).throwOnError()
  await backend.sql('select close_shift($1, $2)', [officer, end])
  const times = { shift_start_time: start, shift_end_time: end }
  const report = { guard_id: officer, status: 'COMPLETED', date: '2026-04-04', ...times }
  await phone.from('shift_reports').insert(report).throwOnError()
  const readHours = () =>
    backend.sql("select start_time, end_time from time_logs where user_id = $1 and date = '2026-04-03'", [officer])
  expect(await readHours()).toEqual([])

  const actual = { shift_start_time: '2026-04-03T18:00:00.000Z', date: '2026-04-03' }
  const correction = { ...actual, is_corrected: true, corrected_at: new Date().toISOString() }
  await office.from('shift_reports').update(correction).match({ guard_id: officer, date: report.date }).throwOnError()
  expect(await readHours()).toEqual([{ start_time: actual.shift_start_time, end_time: end }])
})

test('approved hours that a corrected report changes no longer look approved', async () => {
  await backend.sql('delete from time_logs where user_id = $1', [officer])
  await backend.sql('delete from shift_reports where guard_id = $1', [officer])
  await steps.report()
  await backend.sql("update time_logs set status = 'APPROVED' where user_id = $1", [officer])
  await steps.correction()
  expect(await backend.sql('select status, start_time, end_time from time_logs where user_id = $1', [officer])).toEqual(
    [{ status: 'ADJUSTED', ...corrected }],
  )
})

test('the end that the office has corrected is no longer told as one that nobody recorded', async () => {
  const minutesAgo = (minutes: number) => new Date(Date.now() - minutes * 60_000)
  await backend.sql('delete from shifts where user_id = $1', [officer])
  const shift_id = await addShift(await findPerson('officer'), minutesAgo(600).getTime())
  await backend.sql('select close_shift($1, $2, null, true)', [officer, minutesAgo(100)])
  const times = { shift_start_time: minutesAgo(600), shift_end_time: minutesAgo(100) }
  await backend.sql(
    `insert into shift_reports (guard_id, shift_id, status, date, shift_start_time, shift_end_time, is_plain)
     values ($1, $2, 'COMPLETED', $3, $4, $5, true)`,
    [officer, shift_id, date, ...Object.values(times)],
  )
  const readRemark = async () => {
    const [hours] = await backend.sql<Parameters<typeof describeUnrecordedEnd>[0]>(
      'select status, metadata from time_logs where shift_id = $1',
      [shift_id],
    )
    return hours && describeUnrecordedEnd(hours)
  }
  const correct = (change: object) =>
    office
      .from('shift_reports')
      .update({ is_corrected: true, corrected_at: new Date(), ...change })
      .match({ shift_id })
      .throwOnError()
  await correct({ shift_start_time: minutesAgo(590) })
  expect(await readRemark()).toBe('Ended by itself when the phone was last heard')
  await correct({ shift_end_time: minutesAgo(120) })
  expect(await readRemark()).toBeNull()
})
