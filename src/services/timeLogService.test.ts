import { beforeAll, beforeEach, describe, expect, it } from 'vitest'
import { backend, interceptRequests, signIn, trackRequests } from '../testing/backend'
import { findPerson, readRow } from '../testing/rows'
import {
  createTimeLog,
  fetchAllTimeLogsForUser,
  fetchTimeLogsForUser,
  mapTimeLogRow,
  toZonedDateKey,
} from './timeLogService'
import { fetchRecentTimeLogsForUsers, updateTimeLog } from './timesheetService'

const HOUR = 3_600_000
const now = Date.now()
let officerId: string

beforeAll(async () => {
  officerId = (await findPerson('officer')).id
})

beforeEach(() => backend.sql('delete from time_logs'))

const addLogs = (count: number) =>
  backend.sql(
    `insert into time_logs (user_id, organization_id, date, start_time, end_time, metadata)
     select p.id, p.organization_id, (now() - hours * interval '1 hour')::date, now() - hours * interval '1 hour',
       now(), '{"siteName": "Mill"}'
     from profiles p, generate_series(1, $2::int) as hours where p.id = $1`,
    [officerId, count],
  )

describe('hours', () => {
  it('are handed in once and corrected by an administrator', async () => {
    await signIn('officer')
    const startTime = Date.parse('2026-01-05T23:30:00Z')
    await createTimeLog(officerId, startTime, startTime + HOUR, 'Asia/Tokyo')
    await createTimeLog(officerId, startTime, startTime + 2 * HOUR, 'Asia/Tokyo')
    expect(await backend.sql('select id from time_logs')).toHaveLength(1)
    const read = () => readRow<{ id: string }>('select id, date::text, status from time_logs')
    const log = await read()
    expect(log).toMatchObject({ date: '2026-01-06', status: 'PENDING' })

    await expect(updateTimeLog(log.id, { status: 'APPROVED' })).rejects.toThrow('Nothing was changed')
    await signIn('admin')
    await updateTimeLog(log.id, { endTime: startTime + 30 * HOUR, status: 'ADJUSTED' }, 'Asia/Tokyo')
    expect(await read()).toMatchObject({ date: '2026-01-06', status: 'ADJUSTED' })
    await updateTimeLog(log.id, { startTime: startTime + 16 * HOUR }, 'Asia/Tokyo')
    expect(await read()).toMatchObject({ date: '2026-01-07' })
    // A late phone adds two hours.
    await backend.sql("update time_logs set status = 'PENDING', end_time = end_time + interval '2 hours'")
    expect((await fetchAllTimeLogsForUser(officerId))[0]).toMatchObject({ status: 'PENDING', approvedMs: 14 * HOUR })

    // A phone that got no answer hands them in again.
    await signIn('officer')
    await createTimeLog(officerId, startTime, startTime + HOUR, 'Asia/Tokyo')
    expect(await backend.sql('select id from time_logs')).toHaveLength(1)
  })

  it('are never written under an unknown time zone', async () => {
    const requests = await trackRequests(() =>
      expect(createTimeLog(officerId, now, now + HOUR, 'Mars/Olympus')).rejects.toThrow(RangeError),
    )
    expect(requests).toEqual([])
  })
})

describe('reading hours', () => {
  beforeAll(() => signIn('admin'))

  it('gives pages with the whole count', async () => {
    await addLogs(45)
    const readPage = (offset: number) => fetchTimeLogsForUser(officerId, { limit: 20, offset, lookbackDays: 90 })
    expect(await readPage(20)).toMatchObject({ total: 45, hasMore: true })
    const last = await readPage(40)
    expect(last).toMatchObject({ total: 45, hasMore: false })
    expect(last.logs).toHaveLength(5)
  })

  it('leaves out old ones, unless they still wait for approval', async () => {
    await backend.sql(
      `insert into time_logs (user_id, date, start_time, status)
       values ($1, '2019-05-01', '2019-05-01', 'PENDING'), ($1, '2019-05-02', '2019-05-02', 'APPROVED')`,
      [officerId],
    )
    const { logs } = await fetchTimeLogsForUser(officerId, { limit: 20, lookbackDays: 90 })
    expect(logs.map(({ status }) => status)).toEqual(['PENDING'])
  })

  it('gives all of them, past the longest page and however old', async () => {
    await addLogs(120)
    await backend.sql("insert into time_logs (user_id, date, start_time) values ($1, '2019-05-01', '2019-05-01')", [
      officerId,
    ])
    expect(await fetchAllTimeLogsForUser(officerId)).toHaveLength(121)
  })

  it('gives the newest 25 of each person in one request', async () => {
    await addLogs(40)
    const { id: adminId } = await findPerson('admin')
    await backend.sql(
      "insert into time_logs (user_id, date, start_time) values ($1, now() - interval '80 days', now())",
      [adminId],
    )
    const requests = await trackRequests(async () => {
      const logsByUser = await fetchRecentTimeLogsForUsers([officerId, officerId, '', crypto.randomUUID(), adminId])
      expect([...logsByUser.keys()]).toEqual([officerId, adminId])
      const starts = (logsByUser.get(officerId) ?? []).map((entry) => entry.startTime)
      expect(starts).toHaveLength(25)
      expect(starts).toEqual(starts.toSorted((a, b) => b - a))
      expect(starts[0]).toBeGreaterThan(now - 2 * HOUR)
    })
    expect(requests).toHaveLength(1)
    expect(await trackRequests(() => fetchRecentTimeLogsForUsers(['']))).toEqual([])
  })

  it('goes on without the column "metadata"', async () => {
    await addLogs(1)
    interceptRequests(({ url }) =>
      url.searchParams.get('select')?.includes('metadata')
        ? Response.json({ code: '42703', message: 'column time_logs.metadata does not exist' }, { status: 400 })
        : undefined,
    )
    const { logs } = await fetchTimeLogsForUser(officerId, { limit: 20, lookbackDays: 90 })
    expect(logs).toHaveLength(1)
    expect((await fetchRecentTimeLogsForUsers([officerId])).get(officerId)).toEqual(logs)
  })
})

describe('dates', () => {
  it.each([
    ['America/New_York', '2024-03-10'],
    ['Asia/Tokyo', '2024-03-11'],
  ])('are those of the zone %s', (zone, date) => {
    expect(toZonedDateKey(Date.parse('2024-03-10T23:30:00Z'), zone)).toBe(date)
  })

  it('stand at noon, device time, and an open end reads 0', () => {
    const row = { id: 'a', user_id: 'b', date: '2024-03-10', start_time: '2024-03-10T08:00:00Z', end_time: null }
    const log = mapTimeLogRow({ ...row, status: 'PENDING' })
    expect(log).toMatchObject({ date: new Date(2024, 2, 10, 12).getTime(), endTime: 0 })
  })
})
