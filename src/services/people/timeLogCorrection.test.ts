import { expect, it } from 'vitest'
import { backend, interceptRequests, signIn } from '../../testing/backend'
import { addShift, findPerson, readRow } from '../../testing/rows'
import type { TimeLog } from '../../types/user'
import { approveTimeLog } from '../timesheetService'
import { correctTimeLog } from './timeLogCorrection'

const HOUR = 3_600_000
const { id: officerId, organizationId } = await findPerson('officer')
const admin = await signIn('admin')
const start = Date.UTC(2026, 1, 3, 8)

/** Eight hours of work, and their report. */
async function addHours(from: number, hasReport: boolean): Promise<TimeLog> {
  const times = [officerId, organizationId, new Date(from), new Date(from + 8 * HOUR)]
  const { id } = await readRow<{ id: string }>(
    `insert into time_logs (user_id, organization_id, date, start_time, end_time)
     values ($1, $2, $3::timestamptz::date, $3::timestamptz, $4) returning id`,
    times,
  )
  if (hasReport) {
    await backend.sql(
      `insert into shift_reports (guard_id, organization_id, date, shift_start_time, shift_end_time, status, duration_hours)
       values ($1, $2, $3::timestamptz::date, $3::timestamptz, $4, 'COMPLETED', 8)`,
      times,
    )
  }
  return { id, date: from, startTime: from, endTime: from + 8 * HOUR, status: 'PENDING' }
}

const correct = (log: TimeLog, endTime: number) =>
  correctTimeLog(log, { startTime: log.startTime, endTime, correctedBy: admin.id, organizationId })

const read = (log: TimeLog) =>
  readRow(
    `select t.status, extract(epoch from t.end_time - t.start_time)::int / 3600 as paid, r.duration_hours as reported
     from time_logs t left join shift_reports r on r.shift_id = t.shift_id where t.id = $1`,
    [log.id],
  )

it('corrects the hours together with their report, or neither', async () => {
  const log = await addHours(start, true)
  await expect(correct(log, Date.now() + HOUR)).rejects.toThrow('End time cannot be in the future')
  expect(await read(log)).toEqual({ status: 'PENDING', paid: 8, reported: 8 })
  const broken = new Set(['/rest/v1/time_logs'])
  interceptRequests(({ method, url }) => (method === 'PATCH' && broken.delete(url.pathname) ? 'cut' : undefined))
  expect(await correct(log, start + 6 * HOUR)).toMatch(/.{36}/)
  expect(await read(log)).toEqual({ status: 'ADJUSTED', paid: 6, reported: 6 })
})

it.each([true, false])('pays no hour twice (report: %s)', async (hasReport) => {
  const log = await addHours(start + (hasReport ? 240 : 288) * HOUR, hasReport)
  // The next shift of the one still runs.
  if (hasReport) await addHours(log.endTime, false)
  else await addShift({ id: officerId, organizationId }, log.endTime)
  await expect(correct(log, log.endTime + HOUR)).rejects.toThrow('These times run into another shift of this officer')
  expect(await read(log)).toEqual({ status: 'PENDING', paid: 8, reported: hasReport ? 8 : null })
})

it.each([true, false])('keeps what another administrator has corrected meanwhile (report: %s)', async (hasReport) => {
  const log = await addHours(start + (hasReport ? 144 : 192) * HOUR, hasReport)
  await correct(log, log.endTime - 2 * HOUR)
  const { startTime, endTime } = log
  await correctTimeLog(log, { startTime: startTime + HOUR, endTime, correctedBy: admin.id, organizationId })
  expect(await read(log)).toMatchObject({ paid: 5, reported: hasReport ? 5 : null })
})

it('corrects hours without a report by themselves, and a new end leaves their date', async () => {
  const log = await addHours(start + 48 * HOUR, false)
  const atSite = { date: '2026-02-06' }
  await backend.sql('update time_logs set date = $2 where id = $1', [log.id, atSite.date])
  expect(await correct(log, log.startTime + 5 * HOUR)).toBeNull()
  expect(await read(log)).toEqual({ status: 'ADJUSTED', paid: 5, reported: null })
  expect(await readRow('select date::text from time_logs where id = $1', [log.id])).toEqual(atSite)
})

it('approves only the hours that were shown', async () => {
  const log = await addHours(start + 96 * HOUR, false)
  await backend.sql("update time_logs set end_time = end_time + interval '2 hours 0.000456 seconds' where id = $1", [
    log.id,
  ])
  await expect(approveTimeLog(log)).rejects.toThrow('Nothing was changed')
  expect(await read(log)).toMatchObject({ status: 'PENDING' })
  await approveTimeLog({ ...log, endTime: log.endTime + 2 * HOUR })
  expect(await read(log)).toMatchObject({ status: 'APPROVED', paid: 10 })
})
