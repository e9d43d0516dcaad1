import { beforeEach, expect, it, onTestFinished, test } from 'vitest'
import { saveShiftReport } from '../../src/services/reports/shiftReportSaving'
import { backend, signedInClient, signIn } from '../../src/testing/backend'
import { postFunction } from '../../src/testing/functions'
import { addSite, findPerson, readRow } from '../../src/testing/rows'
import { buildLocalShiftReport } from '../../src/utils/reports/localShiftReport'
import { markUnfinished, UNFINISHED } from '../../src/utils/reports/reportState'

const HILLCREST = 'c0000000-0000-4000-8000-000000000004'
const officer = await findPerson('officer')
const office = await signedInClient('admin')

const minutesAgo = (minutes: number) => Date.now() - minutes * 60_000
const runJobs = async () => (await postFunction('run-jobs', {}, backend.serviceKey)).body.written_reports
const readReport = (shift: string) => readRow('select * from shift_reports where shift_id = $1', [shift])
const readHours = (shift: string) =>
  readRow(
    `select status, round(extract(epoch from end_time - start_time) / 3600)::integer as hours,
       round(approved_hours)::integer as approved
     from time_logs where shift_id = $1`,
    [shift],
  )

/** A patrol that the server has closed; resolves to its shift. */
async function endPatrol(startedAt: number, endedAt: number, siteId = HILLCREST, person = officer): Promise<string> {
  const shift = crypto.randomUUID()
  await backend.sql('delete from guards where user_id = $1', [person.id])
  await backend.sql(`insert into shifts (id, user_id, site_id, start_time) values ($1, $2, $3, $4)`, [
    shift,
    person.id,
    siteId,
    new Date(startedAt).toISOString(),
  ])
  await backend.sql('select close_shift($1, $2)', [person.id, new Date(endedAt).toISOString()])
  return shift
}

const record = (shift: string, type: string, content: string, time: number, metadata = {}) =>
  backend.sql(
    `insert into log_entries (user_id, shift_id, type, content, audience, "timestamp", metadata)
     values ($1, $2, $3, $4, 'both', $5, $6)`,
    [officer.id, shift, type, content, new Date(time).toISOString(), JSON.stringify(metadata)],
  )

const fileReport = (
  shiftId: string,
  startTime: number,
  endTime: number,
  summary = 'Own words',
  handoffNotes?: string,
) =>
  saveShiftReport({
    ...{ shiftId, guardId: officer.id, guardName: 'Marcus Reed', summary, durationHours: 1, status: 'COMPLETED' },
    ...{ siteId: HILLCREST, shiftStartTime: startTime, shiftEndTime: endTime, logs: [], checkpoints: [] },
    handoffNotes,
  })

const setActive = async (isActive: boolean) => {
  await backend.sql(
    'update profiles set is_active = $2, deactivated_at = case when not $2 then now() end where id = $1',
    [officer.id, isActive],
  )
}

beforeEach(async () => {
  await backend.sql('delete from shift_reports where guard_id = $1', [officer.id])
  await backend.sql('delete from shifts where user_id = $1', [officer.id])
})

it('A shift without a report gets a plain one, whose hours are those paid, until the officer sends the own', async () => {
  const [start, end] = [minutesAgo(600), minutesAgo(420)]
  const shift = await endPatrol(start, end)
  await record(shift, 'INCIDENT', 'Broken window', minutesAgo(500), { severity: 'HIGH' })
  await backend.sql("update time_logs set status = 'APPROVED' where shift_id = $1", [shift])
  expect([await runJobs(), await runJobs()]).toEqual([1, 0])
  const plain = await readReport(shift)
  expect(plain).toMatchObject({
    guard_name: 'Marcus Reed',
    site_name: 'Hillcrest Medical Campus',
    status: 'INCIDENT_REVIEW',
    compliance_score: 0,
    duration_hours: 3,
    summary: expect.stringContaining('Broken window'),
  })
  expect(await readHours(shift)).toEqual({ status: 'APPROVED', hours: 3, approved: 3 })

  // The phone comes home days later; its officer had worked for eight hours.
  await backend.sql("update shifts set created_at = created_at - interval '3 days' where id = $1", [shift])
  await backend.sql("update shift_reports set created_at = created_at - interval '3 days' where shift_id = $1", [shift])
  await signIn('officer')
  await fileReport(shift, start, minutesAgo(120))
  expect(await readReport(shift)).toMatchObject({
    id: plain.id,
    summary: 'Own words',
    is_plain: null,
    duration_hours: 8,
  })
  expect(await readHours(shift)).toEqual({ status: 'PENDING', hours: 8, approved: 3 })
  await fileReport(shift, start, minutesAgo(60), 'Other words')
  expect(await readReport(shift)).toMatchObject({ summary: 'Own words' })
})

it('The own report counts also where it has the words of the plain one', async () => {
  const start = minutesAgo(600)
  const shift = await endPatrol(start, minutesAgo(420))
  await runJobs()
  const { summary } = await readReport(shift)
  await signIn('officer')
  await fileReport(shift, start, minutesAgo(120), String(summary))
  expect(await readHours(shift)).toMatchObject({ hours: 8 })
})

it('A report that tells of fewer hours than were approved leaves nothing to approve', async () => {
  const start = minutesAgo(600)
  const shift = await endPatrol(start, minutesAgo(60))
  await backend.sql("update time_logs set status = 'APPROVED' where shift_id = $1", [shift])
  await signIn('officer')
  await fileReport(shift, start, minutesAgo(240))
  expect(await readHours(shift)).toEqual({ status: 'APPROVED', hours: 6, approved: 6 })
})

it('A correction that takes back what a late phone had added leaves nothing to approve', async () => {
  const start = minutesAgo(600)
  const shift = await endPatrol(start, minutesAgo(360))
  await backend.sql("update time_logs set status = 'APPROVED' where shift_id = $1", [shift])
  await signIn('officer')
  await fileReport(shift, start, minutesAgo(60))
  expect(await readHours(shift)).toEqual({ status: 'PENDING', hours: 9, approved: 4 })
  const shift_end_time = new Date(minutesAgo(420)).toISOString()
  const correction = { shift_end_time, corrected_at: new Date(), is_corrected: true }
  await office.from('shift_reports').update(correction).eq('shift_id', shift).throwOnError()
  expect(await readHours(shift)).toEqual({ status: 'APPROVED', hours: 3, approved: 3 })
})

it('A phone that falls silent proves no quiet night', async () => {
  const shift = await endPatrol(minutesAgo(600), minutesAgo(120))
  await record(shift, 'OBSERVATION', 'Gate closed', minutesAgo(500))
  await record(shift, 'SYSTEM', 'Check-In', minutesAgo(500), { isManualCheckIn: true, notes: 'The lock is broken' })
  await runJobs()
  expect(await readReport(shift)).toMatchObject({
    summary: expect.stringMatching(
      /1 observation and 1 check-in note\. Nothing was recorded after (\w+ \d+, )?\d+:\d\d [AP]M\./,
    ),
  })
})

it.each([
  ['its officer has reported', fileReport],
  ['the phone brings more', (shift: string) => record(shift, 'OBSERVATION', 'Gate closed', minutesAgo(490))],
  [
    'the phone is heard again',
    async () => {
      await backend.sql("insert into guards (user_id, updated_at) values ($1, now() - interval '7 hours')", [
        officer.id,
      ])
      const phone = await signedInClient('officer')
      await phone.from('guards').update({ battery_level: 50 }).eq('user_id', officer.id).throwOnError()
    },
  ],
])('A shift whose phone was silent at its end reads as unfinished until %s', async (_, goOn) => {
  const [start, end] = [minutesAgo(600), minutesAgo(420)]
  const shift = await endPatrol(start, end)
  await record(shift, 'INCIDENT', 'Stolen bike', minutesAgo(500))
  await backend.sql('update shifts set is_unheard = true where id = $1', [shift])
  await runJobs()
  expect(await readReport(shift)).toMatchObject({ summary: expect.stringContaining(UNFINISHED) })
  // Nor does the office put an end to it, with the text of corrected times.
  await office.from('shift_reports').update({ summary: 'Stolen bike' }).eq('shift_id', shift).throwOnError()
  await runJobs()
  expect(await readReport(shift)).toMatchObject({ summary: expect.stringContaining(UNFINISHED) })
  await signIn('officer')
  await goOn(shift, start, end)
  await runJobs()
  const summary = String((await readReport(shift)).summary)
  expect([summary.includes('Stolen bike'), summary.includes(UNFINISHED)]).toEqual([true, false])
})

test('Administrators who correct their own hours at a desk are not heard from their silent phone', async () => {
  const admin = await findPerson('admin')
  const shift = await endPatrol(minutesAgo(600), minutesAgo(420), HILLCREST, admin)
  onTestFinished(async () => void (await backend.sql('delete from shifts where id = $1', [shift])))
  await backend.sql("insert into guards (user_id, updated_at) values ($1, now() - interval '7 hours')", [admin.id])
  await backend.sql('update shifts set is_unheard = true where id = $1', [shift])
  await runJobs()
  const corrected = { shift_end_time: new Date(minutesAgo(300)).toISOString(), corrected_at: new Date().toISOString() }
  for (const change of [corrected, { summary: markUnfinished('Quiet') }]) {
    await office.from('shift_reports').update(change).eq('shift_id', shift).throwOnError()
  }
  await runJobs()
  expect(await readRow('select is_unheard from shifts where id = $1', [shift])).toEqual({ is_unheard: true })
  expect((await readReport(shift)).summary).toContain(UNFINISHED)
})

test.each([
  ['is still there', true],
  ['has left', false],
])('Of an officer who %s, the own report keeps what the plain one was told and corrected by', async (_, is_active) => {
  const [start, end] = [minutesAgo(600), minutesAgo(420)]
  const shift = await endPatrol(start, end)
  await runJobs()
  await backend.sql(
    "update shift_reports set created_at = created_at - interval '1 day', first_date = first_date - 1 where shift_id = $1",
    [shift],
  )
  const corrected = new Date(minutesAgo(300)).toISOString()
  const correction = {
    ...{ shift_end_time: corrected, duration_hours: 5, is_corrected: true, corrected_at: corrected },
    ...{ original_shift_end_time: new Date(end).toISOString(), correction_reason: 'Stayed longer' },
  }
  await office.from('shift_reports').update(correction).eq('shift_id', shift).throwOnError()
  const { id, created_at, first_date, corrected_by } = await readReport(shift)
  await signIn('officer')
  await setActive(is_active)
  onTestFinished(() => setActive(true))
  await fileReport(shift, start, minutesAgo(120), 'Own words', 'The gate sticks')
  expect(await readReport(shift)).toMatchObject({
    ...{ summary: 'Own words', handoff_notes: 'The gate sticks', is_plain: null },
    ...{ id, created_at, first_date, corrected_by },
    ...correction,
  })
  expect(await readHours(shift)).toMatchObject({ hours: 5 })
})

test('The own report of an officer who has left tells what the plain one told before', async () => {
  const [start, end] = [minutesAgo(600), minutesAgo(420)]
  const shift = await endPatrol(start, end)
  await runJobs()
  await signIn('officer')
  await setActive(false)
  onTestFinished(() => setActive(true))
  await fileReport(shift, start, minutesAgo(480), 'Own words')
  const { earlier_times } = await readReport(shift)
  expect(earlier_times).toMatchObject([{ shift_end_time: expect.any(String) }])
  expect(Date.parse((earlier_times as [{ shift_end_time: string }])[0].shift_end_time)).toBe(end)
})

test.each([
  ['too new', 9, 120],
  ['too old', 2 * 1440 + 5, 120],
  ['a start by mistake', 60, 0.5],
])('No plain report for a shift that is %s', async (_, endedMinutesAgo, minutes) => {
  await endPatrol(minutesAgo(endedMinutesAgo + minutes), minutesAgo(endedMinutesAgo))
  expect(await runJobs()).toBe(0)
})

it('What a phone hands in that was silent since the start of its patrol is reported, days later too', async () => {
  const start = minutesAgo(5 * 1440)
  const shift = await endPatrol(start, start + 20_000)
  await record(shift, 'INCIDENT', 'Broken window', start + 3_600_000)
  expect([await runJobs(), await runJobs()]).toEqual([1, 0])
  expect(await readReport(shift)).toMatchObject({ summary: expect.stringContaining('Broken window') })
})

it('The report of a site that was deleted in the meantime still belongs to it', async () => {
  const site = await addSite(officer.organizationId, 'Glass House')
  const shift = await endPatrol(minutesAgo(480), minutesAgo(20), site)
  await backend.sql('delete from sites where id = $1', [site])
  expect(await runJobs()).toBe(1)
  expect(await readReport(shift)).toMatchObject({ site_id: site, site_name: 'Glass House', is_plain: true })
})

it('Nobody who has deleted the account is named', async () => {
  const leaver = await findPerson('otherOfficer')
  const start = new Date(minutesAgo(200)).toISOString()
  const { id } = await readRow<{ id: string }>(
    'insert into shifts (user_id, start_time) values ($1, $2) returning id',
    [leaver.id, start],
  )
  await backend.sql('delete from profiles where id = $1', [leaver.id])
  await backend.sql("update shifts set end_time = now() - interval '1 hour' where id = $1", [id])
  expect(await runJobs()).toBe(1)
  const { guard_name, summary } = await readReport(id)
  expect([guard_name, summary]).toEqual(['Deleted Officer', expect.not.stringContaining('Lind')])
})

it('A report is renewed once with what it lacks, and says when', async () => {
  await signIn('officer')
  // Nobody shares the rounds.
  await backend.sql('delete from shifts where site_id = $1', [HILLCREST])
  const [start, end] = [minutesAgo(200), minutesAgo(20)]
  const shift = await endPatrol(start, end)
  // The phone knew nothing of it when the report was written.
  await record(shift, 'INCIDENT', 'Stolen bike', minutesAgo(100))
  await fileReport(shift, start, end, 'Own words', 'The gate sticks')
  expect([await runJobs(), await runJobs()]).toEqual([1, 0])
  expect(await readReport(shift)).toMatchObject({
    status: 'INCIDENT_REVIEW',
    summary: expect.stringContaining('Stolen bike'),
    handoff_notes: 'The gate sticks',
    renewed_at: expect.anything(),
  })
  const { changes } = await readRow(
    "select changes from audit_logs where action = 'record_changed' order by created_at desc limit 1",
  )
  expect(changes).toMatchObject({ summary: { old: 'Own words' } })

  await record(shift, 'SCAN', 'Verified Checkpoint: Oxygen Store', minutesAgo(90))
  expect([await runJobs(), await runJobs()]).toEqual([1, 0])
  expect(await readReport(shift)).toMatchObject({ compliance_score: 20, summary: expect.stringContaining('Oxygen') })
  expect(await readHours(shift)).toMatchObject({ hours: 3 })
})

/** A reported shift in which one checkpoint of several was scanned. */
async function scanOxygenStoreAlone(): Promise<string> {
  await signIn('officer')
  await backend.sql('delete from shifts where site_id = $1', [HILLCREST])
  const [start, end] = [minutesAgo(200), minutesAgo(20)]
  const shift = await endPatrol(start, end)
  await record(shift, 'SCAN', 'Verified Checkpoint: Oxygen Store', minutesAgo(90))
  await fileReport(shift, start, end)
  return shift
}

it("A colleague's scans that come late take back what the report calls missed", async () => {
  const shift = await scanOxygenStoreAlone()
  const colleague = await findPerson('admin')
  // The phone of the watch before is broken, and will never be heard again.
  const last = await endPatrol(minutesAgo(700), minutesAgo(190), HILLCREST, colleague)
  await backend.sql('update shifts set is_unheard = true where id = $1', [last])
  await runJobs()
  expect(await readReport(shift)).toMatchObject({
    compliance_score: 20,
    rounds_remark: expect.stringMatching(/^Not scanned: ([^,]+, ){3}[^,]+\.$/),
  })

  const other = await endPatrol(minutesAgo(190), minutesAgo(10), HILLCREST, colleague)
  await backend.sql(
    `insert into log_entries (user_id, shift_id, type, content, audience, "timestamp", metadata)
     select $1, $2, 'SCAN', 'Scan', 'both', $3, jsonb_build_object('checkpointId', id)
     from checkpoints where site_id = $4 and name <> 'Oxygen Store'`,
    [colleague.id, other, new Date(minutesAgo(60)).toISOString(), HILLCREST],
  )
  await runJobs()
  expect(await readReport(shift)).toMatchObject({
    compliance_score: 100,
    rounds_remark: expect.stringContaining('later'),
  })
})

it.each([
  ['scans one checkpoint', 100],
  ['scans nothing', null],
])('Whoever looks in between two rounds of a colleague, and %s, has missed none of them', async (_, score) => {
  await signIn('officer')
  await backend.sql('delete from shifts where site_id = $1', [HILLCREST])
  const colleague = await findPerson('admin')
  const walk = await endPatrol(minutesAgo(400), minutesAgo(20), HILLCREST, colleague)
  await backend.sql(
    `insert into log_entries (user_id, shift_id, type, content, audience, "timestamp", metadata)
     select $1, $2, 'SCAN', 'Scan', 'both', $3, jsonb_build_object('checkpointId', id)
     from checkpoints where site_id = $4 and name <> 'Oxygen Store'`,
    [colleague.id, walk, new Date(minutesAgo(100)).toISOString(), HILLCREST],
  )
  const [start, end] = [minutesAgo(80), minutesAgo(50)]
  const visit = await endPatrol(start, end)
  if (score) await record(visit, 'SCAN', 'Verified Checkpoint: Oxygen Store', minutesAgo(70))
  await fileReport(visit, start, end)
  await runJobs()
  expect(await readReport(visit)).toMatchObject({ compliance_score: score, rounds_remark: null })
})

it('Calls a checkpoint missed once the silent phone of a colleague has nothing more to bring', async () => {
  const shift = await scanOxygenStoreAlone()
  const other = await endPatrol(minutesAgo(190), minutesAgo(100), HILLCREST, await findPerson('admin'))
  const setSilent = (isSilent: boolean) =>
    backend.sql('update shifts set is_unheard = $2 where id = $1', [other, isSilent])
  await setSilent(true)
  await runJobs()
  expect(await readReport(shift)).toMatchObject({ rounds_remark: null })
  const missed = { rounds_remark: expect.stringMatching(/^Not scanned: /) }
  for (const isSilent of [false, true]) {
    await setSilent(isSilent)
    await backend.sql('insert into app.unchecked_reports (shift_id) values ($1) on conflict do nothing', [shift])
    await runJobs()
    expect(await readReport(shift), 'and takes nothing back').toMatchObject(missed)
  }
})

it('Calls no checkpoint missed while a colleague is still on watch with a silent phone', async () => {
  const shift = await scanOxygenStoreAlone()
  const colleague = await findPerson('admin')
  const other = await endPatrol(minutesAgo(190), minutesAgo(10), HILLCREST, colleague)
  await backend.sql("update shifts set status = 'ACTIVE', end_time = null where id = $1", [other])
  for (const [silence, remark] of [
    ['100 minutes', null],
    ['10 minutes', expect.stringMatching(/^Not scanned: /)],
  ]) {
    await backend.sql('delete from guards where user_id = $1', [colleague.id])
    await backend.sql(
      `insert into guards (user_id, status, shift_id, updated_at) values ($1, 'ON_PATROL', $2, now() - $3::interval)`,
      [colleague.id, other, silence],
    )
    await backend.sql('insert into app.unchecked_reports (shift_id) values ($1) on conflict do nothing', [shift])
    await runJobs()
    expect(await readReport(shift)).toMatchObject({ rounds_remark: remark })
  }
})

it.each([
  ['an incident', 'INCIDENT', {}],
  ['a photo', 'IMAGE', { isUploadPending: true }],
  ['a check-in', 'SYSTEM', { isManualCheckIn: true }],
])('A report that has overtaken %s tells that it may still change, until it is here', async (_, type, metadata) => {
  await signIn('officer')
  const [start, end] = [minutesAgo(200), minutesAgo(20)]
  const shift = await endPatrol(start, end)
  await fileReport(shift, start, end, '# Report\n\n## Executive Summary\n\nA knife fight.\n\n## Activity Log')
  await backend.sql('update shift_reports set told_entries = 1 where shift_id = $1', [shift])
  const read = async () => {
    await runJobs()
    return readRow(
      'select r.summary, s.is_unheard from shift_reports r join shifts s on s.id = r.shift_id where s.id = $1',
      [shift],
    )
  }
  expect(await read()).toEqual({
    summary: expect.stringMatching(/## Executive Summary\n.* may still change\.\n\n\nA knife fight\./),
    is_unheard: true,
  })
  await record(shift, type, 'Knife on the stairs', minutesAgo(30), metadata)
  const whole = await read()
  expect(whole).toEqual({ summary: expect.stringContaining('Knife on the stairs'), is_unheard: false })
  expect(whole.summary).not.toContain(UNFINISHED)
})

it('The text of a phone without a network gives way to one that a client can read', async () => {
  await signIn('officer')
  const [start, end] = [minutesAgo(200), minutesAgo(20)]
  const shift = await endPatrol(start, end)
  await fileReport(
    shift,
    start,
    end,
    buildLocalShiftReport([], 'Marcus Reed', { shiftStartTime: start, shiftEndTime: end }),
  )
  expect([await runJobs(), await runJobs()]).toEqual([1, 0])
  expect(await readReport(shift)).toMatchObject({
    summary: expect.stringMatching(/^# Shift Report: Hillcrest/),
    renewed_at: null,
  })
})
