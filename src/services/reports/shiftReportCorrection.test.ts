import { describe, expect, it, vi } from 'vitest'
import { backend, holdAnswers, interceptRequests, signIn } from '../../testing/backend'
import { addSite, findPerson, readRow } from '../../testing/rows'
import { toLocalDateKey } from '../../utils/reports/reportDateTime'
import { UNFINISHED } from '../../utils/reports/reportState'
import { fetchShiftReportById } from '../reportService'
import { correctShiftReportTimes, regenerateShiftReportSummary } from './shiftReportCorrection'
import { parseReportDate } from './shiftReportRows'
import { saveShiftReport } from './shiftReportSaving'

const HOUR = 3_600_000
const { id: guardId, organizationId } = await findPerson('officer')
const admin = await signIn('admin')
const iso = (time: number) => new Date(time).toISOString()
const toTime = (value: unknown) => new Date(String(value)).getTime()

/** A whole shift with every record that belongs to it. */
async function addShift(start: number, end: number, siteId: string | null = null): Promise<string> {
  const { id: shiftId } = await readRow<{ id: string }>(
    `insert into shifts (user_id, organization_id, site_id, status, start_time, end_time)
     values ($1, $2, $5, 'COMPLETED', $3, $4) returning id`,
    [guardId, organizationId, iso(start), iso(end), siteId],
  )
  await backend.sql(
    `insert into shift_events (shift_id, organization_id, event_type, timestamp)
     values ($1, $2, 'SHIFT_START', $3), ($1, $2, 'SHIFT_END', $4)`,
    [shiftId, organizationId, iso(start), iso(end)],
  )
  await backend.sql(
    `insert into time_logs (user_id, organization_id, date, start_time, end_time) values ($1, $2, $3::timestamptz::date, $3::timestamptz, $4)`,
    [guardId, organizationId, iso(start), iso(end)],
  )
  await backend.sql(
    `insert into log_entries (user_id, shift_id, type, content, audience, timestamp, metadata) values
     ($1, $2, 'SYSTEM', 'Patrol Started at Dock', 'admin', $3, '{"action": "PATROL_START"}'),
     ($1, $2, 'SYSTEM', 'Patrol Ended at Dock', 'admin', $4, '{"action": "PATROL_END", "shiftDurationMs": 1}')`,
    [guardId, shiftId, iso(start + 20_000), iso(end)],
  )
  const { id } = await readRow<{ id: string }>(
    `insert into shift_reports (id, organization_id, guard_id, guard_name, site_name, status, date, duration_hours, shift_start_time, shift_end_time)
     values (gen_random_uuid(), $2, $1, 'Marcus Reed', 'Dock', 'COMPLETED', $3::timestamptz::date, 4, $3::timestamptz, $4) returning id`,
    [guardId, organizationId, iso(start), iso(end)],
  )
  return id
}

/** Everything that tells the times of a report's shift, in their order, in hours since `from`. */
async function readRecords(reportId: string, from: number): Promise<string[]> {
  const rows = await backend.sql<{ what: string; at: string }>(
    `select what, at from shift_reports r, lateral (
       select 'hours from' as what, start_time as at from time_logs t where t.shift_id = r.shift_id
       union all select 'hours to', end_time from time_logs t where t.shift_id = r.shift_id
       union all select content || coalesce(' after ' || (metadata ->> 'shiftDurationMs')::int / 3600000, ''), timestamp
         from log_entries e where e.shift_id = r.shift_id and type = 'SYSTEM'
       union all select event_type, timestamp from shift_events e where e.shift_id = r.shift_id
     ) records where r.id = $1 order by at, what`,
    [reportId],
  )
  return rows.map(({ what, at }) => `${what} ${(toTime(at) - from) / HOUR}`)
}

describe('correcting a report', () => {
  const start = Date.UTC(2026, 1, 3, 8)
  const correct = (reportId: string, changes: object) =>
    correctShiftReportTimes({
      reportId,
      newShiftEndTime: start + 5 * HOUR,
      correctedBy: admin.id,
      organizationId,
      ...changes,
    })

  it('moves begin and end of that shift, none of the next one, and keeps the first times', async () => {
    const reportId = await addShift(start, start + 4 * HOUR)
    const nextStart = start + 5 * HOUR
    const nextId = await addShift(nextStart, nextStart + 2 * HOUR)
    const next = await readRecords(nextId, nextStart)

    const shorter = await correct(reportId, { newShiftEndTime: start + 2 * HOUR })
    expect(shorter).toMatchObject({ durationHours: 2, originalShiftEndTime: start + 4 * HOUR })
    expect(await readRecords(reportId, start)).toEqual([
      'SHIFT_START 0',
      'hours from 0',
      `Patrol Started at Dock ${20_000 / HOUR}`,
      'Patrol Ended at Dock after 2 2',
      'SHIFT_END 2',
      'hours to 2',
    ])
    const again = await correct(reportId, { newShiftStartTime: start + HOUR, newShiftEndTime: start + 3 * HOUR })
    expect(again).toMatchObject({ originalShiftStartTime: start, originalShiftEndTime: start + 4 * HOUR })
    expect(await readRecords(reportId, start)).toEqual([
      'Patrol Started at Dock 1',
      'SHIFT_START 1',
      'hours from 1',
      'Patrol Ended at Dock after 2 3',
      'SHIFT_END 3',
      'hours to 3',
    ])
    expect(await readRecords(nextId, nextStart)).toEqual(next)
    await backend.sql(
      `insert into log_entries (user_id, shift_id, type, content, audience, timestamp, metadata)
       select guard_id, shift_id, 'SYSTEM', 'Late end', 'admin', $2, '{"action": "PATROL_END"}'
       from shift_reports where id = $1`,
      [reportId, iso(start + 4 * HOUR)],
    )
    expect(await readRecords(reportId, start), 'from a phone that was off').toContain('Late end after 2 3')
    const told = await readRow("select details from admin_alerts where type = 'SHIFT_EXTENDED' and officer_id = $1", [
      guardId,
    ])
    expect(told).toEqual({ details: expect.stringContaining('ended later than your corrected hours') })

    const dayBefore = start - 24 * HOUR
    await correct(reportId, { newShiftStartTime: dayBefore, newShiftEndTime: dayBefore + HOUR })
    const day = toLocalDateKey(dayBefore)
    expect(
      await readRow(
        `select r.date::text as report, t.date::text as hours
         from shift_reports r join time_logs t on t.user_id = r.guard_id and t.start_time = r.shift_start_time
         where r.id = $1`,
        [reportId],
      ),
    ).toEqual({ report: day, hours: day })
  })

  it('is written when the connection breaks off, too', async () => {
    const begun = start + 96 * HOUR
    const reportId = await addShift(begun, begun + 4 * HOUR)
    let isBroken = true
    interceptRequests(({ method }) => {
      if (method !== 'PATCH' || !isBroken) return undefined
      isBroken = false
      return 'cut'
    })
    expect(await correct(reportId, { newShiftEndTime: begun + 2 * HOUR })).toMatchObject({ durationHours: 2 })
  })

  it('keeps report and paid hours alike: two corrections at once, on the calendar of the site', async () => {
    const siteId = await addSite(organizationId, 'Pier')
    const night = Date.parse('2026-02-01T05:00:37Z')
    await backend.sql("update sites set timezone = 'America/Los_Angeles' where id = $1", [siteId])
    const reportId = await addShift(night, night + 8 * HOUR, siteId)
    const moveTo = (newShiftStartTime: number, hours: number) =>
      correct(reportId, { newShiftStartTime, newShiftEndTime: newShiftStartTime + hours * HOUR })
    await Promise.all([moveTo(night - 37_000, 7), moveTo(night - HOUR, 6)])

    const { report, hours } = await readRow(
      `select jsonb_build_array(r.shift_start_time, r.shift_end_time, r.date) as report,
         jsonb_build_array(t.start_time, t.end_time, t.date) as hours
       from shift_reports r join time_logs t using (shift_id) where r.id = $1`,
      [reportId],
    )
    expect(hours).toEqual(report)
    expect(hours).toContain('2026-01-31')
  })

  it('is done before the report arrives when its hours were adjusted meanwhile', async () => {
    const [begun, adjusted] = [start + 72 * HOUR, { start: start + 72 * HOUR + 60_000, end: start + 75 * HOUR }]
    const id = await addShift(begun, begun + 8 * HOUR)
    const { date } = await readRow('delete from shift_reports where id = $1 returning date::text', [id])
    await backend.sql(
      "update time_logs set status = 'ADJUSTED', start_time = $2, end_time = $3 where user_id = $1 and start_time = $4",
      [guardId, iso(adjusted.start), iso(adjusted.end), iso(begun)],
    )
    const report = {
      guardId,
      guardName: 'Marcus Reed',
      organizationId,
      summary: '',
      status: 'COMPLETED' as const,
      durationHours: 8,
      shiftStartTime: begun,
      shiftEndTime: begun + 8 * HOUR,
    }
    for (const _ of ['first', 'repeated']) {
      expect(await saveShiftReport(report)).toMatchObject({
        date: parseReportDate(String(date)),
        durationHours: 2.98,
        shiftStartTime: adjusted.start,
        shiftEndTime: adjusted.end,
        originalShiftStartTime: begun,
        isCorrected: true,
      })
    }
  })

  it.each([
    [{ reportId: crypto.randomUUID() }, /./],
    [{ newShiftEndTime: start - 1 }, 'End time must be after start time'],
    [{ newShiftEndTime: Date.now() + 60_000 }, 'End time cannot be in the future'],
  ])('refuses %o', async (changes, message) => {
    const { id } = await readRow<{ id: string }>('select id from shift_reports where guard_id = $1 limit 1', [guardId])
    await expect(correct(id, changes)).rejects.toThrow(message)
  })
})

it('writes no text for times that are corrected while the AI writes', async () => {
  const { id } = await readRow<{ id: string }>(
    'select id from shift_reports where guard_id = $1 and shift_end_time is not null limit 1',
    [guardId],
  )
  const ask = vi.fn()
  interceptRequests(({ url }) => (url.pathname.endsWith('gemini-api') ? ask() : undefined))
  const release = holdAnswers('gemini-api')
  const regeneration = regenerateShiftReportSummary(id)
  await vi.waitFor(() => expect(ask).toHaveBeenCalled())
  await backend.sql(
    "update shift_reports set summary = 'New', shift_end_time = shift_end_time - interval '1 minute' where id = $1",
    [id],
  )
  release()
  expect(await regeneration).toMatchObject({ summary: 'New' })
})

it('writes the text again from all that the shift holds, whatever its new times and its site are now', async () => {
  const { id, shift_id: shiftId } = await readRow<{ id: string; shift_id: string }>(
    `select r.id, r.shift_id from shift_reports r join log_entries e on e.shift_id = r.shift_id and e.type = 'INCIDENT'
     where r.guard_id = $1 order by r.shift_start_time desc limit 1`,
    [guardId],
  )
  const { score } = await readRow('select compliance_score as score from shift_reports where id = $1', [id])
  await backend.sql(
    `insert into checkpoints (site_id, name) select site_id, 'New ' || n from shifts, generate_series(1, 9) n where id = $1`,
    [shiftId],
  )
  const { start } = await readRow('select shift_start_time as start from shift_reports where id = $1', [id])
  await correctShiftReportTimes({
    reportId: id,
    newShiftEndTime: toTime(start) + 60_000,
    correctedBy: admin.id,
    organizationId,
  })
  await backend.sql('update shift_reports set summary = $2 where id = $1', [id, UNFINISHED])
  const report = await regenerateShiftReportSummary(id)
  expect(report.summary).toMatch(/may still change[^#]*recorded 1 incident/)
  expect(report).toMatchObject({ complianceScore: score, status: 'INCIDENT_REVIEW' })

  // The agency has cleaned up.
  await backend.sql('delete from log_entries where shift_id = $1 and type <> $2', [shiftId, 'INCIDENT'])
  await expect(regenerateShiftReportSummary(id)).rejects.toThrow('do not tell the whole shift')
  expect(await fetchShiftReportById(id)).toEqual(report)
})
