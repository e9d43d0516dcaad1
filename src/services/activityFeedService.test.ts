/*
 * Checks the activity feed and the two 24-hour totals against a test backend, mostly by comparing
 * them with figures that SQL reads from the same tables. All tests run as the admin of one
 * organisation. The cache is emptied before each test, but the rows are shared: some tests change
 * or insert rows and do not restore them, so expected numbers are read when needed instead of
 * being written down.
 */
import { beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { backend, interceptRequests, signIn, trackRequests } from '../testing/backend'
import { findPerson, readRow } from '../testing/rows'
import { fetchActivityFeed, fetchTodayHoursLogged, fetchTodayScansCount } from './activityFeedService'
import { cacheService } from './cacheService'

let organizationId: string

beforeAll(async () => {
  await signIn('admin')
  ;({ organizationId } = await findPerson('admin'))
})
// Feed keys begin with this prefix, so no test is answered from a feed that an earlier one cached.
beforeEach(() => cacheService.invalidatePrefix('activity:'))

it('merges what the four sources tell, newest first, with five requests at most', async () => {
  let feed: Awaited<ReturnType<typeof fetchActivityFeed>> = []
  const requests = await trackRequests(async () => {
    feed = await fetchActivityFeed(organizationId, { limit: 100 })
    // 250.9 is rounded down to 250 and capped at 100, which gives the key of the call before. The
    // cache must answer, so no request is added.
    await fetchActivityFeed(organizationId, { limit: 250.9 })
  })
  expect(requests.length).toBeLessThanOrEqual(5)
  // The sort works on the new array made by the second map, so the feed itself keeps the order
  // under test.
  expect(feed.map(({ timestamp }) => timestamp)).toEqual(feed.map(({ timestamp }) => timestamp).sort((a, b) => b - a))
  expect(feed.every(({ userName, siteName }) => userName !== 'Unknown' && siteName)).toBe(true)

  // The limits mirror the service: at most 100 items, a window of two days, scans chosen by
  // timestamp and reports by created_at.
  const { scans, reports } = await readRow<{ scans: number; reports: number }>(
    `select (select least(count(*), 100)::int from log_entries where type = 'SCAN' and organization_id = $1
        and timestamp > now() - interval '2 days') as scans,
      (select count(*)::int from shift_reports where organization_id = $1
        and created_at > now() - interval '2 days') as reports`,
    [organizationId],
  )
  const countShown = async (type: 'SCAN' | 'SHIFT_END') =>
    (await fetchActivityFeed(organizationId, { types: [type], limit: 100 })).length
  expect([await countShown('SCAN'), await countShown('SHIFT_END')]).toEqual([scans, reports])
  expect(feed.filter((item) => item.type === 'SHIFT_START').map(({ content }) => content)).toContain(
    'Started shift at Hillcrest Medical Campus',
  )
})

it('tells the end of a shift as the shift has it, however late its report was written', async () => {
  // Moving created_at to the present brings the report into the window, however long ago its shift
  // ended. The item must still carry the end of the shift.
  const { id, end, shiftId } = await readRow<{ id: string; end: Date; shiftId: string }>(
    `update shift_reports set created_at = now() where id = (
      select id from shift_reports where organization_id = $1 order by shift_end_time desc limit 1
    ) returning id, shift_end_time as end, shift_id as "shiftId"`,
    [organizationId],
  )
  // This mark on the time logs is what adds the last part of the text expected below.
  await backend.sql(`update time_logs set metadata = '{"autoEnded": true}' where shift_id = $1`, [shiftId])
  const feed = await fetchActivityFeed(organizationId, { types: ['SHIFT_END'], limit: 99 })
  const item = feed.find((shown) => shown.id === `${id}-end`)
  expect(item?.timestamp).toBe(Date.parse(String(end)))
  expect(item?.content).toMatch(/^Ended shift at .* \| Ended by itself when the phone was last heard$/)
})

it('dates what a phone sent days late by when it happened', async () => {
  // Three days ago lies outside the feed's window of two days. The event is still found because
  // rows are filtered by their stored timestamp, which the insert leaves to the database.
  const recordedAt = Date.now() - 3 * 86_400_000
  const { id } = await readRow(
    `insert into shift_events (shift_id, organization_id, event_type, content, metadata)
     select id, organization_id, 'INCIDENT', 'Smell of gas', jsonb_build_object('recordedAt', $2::bigint)
     from shifts where organization_id = $1 limit 1 returning id`,
    [organizationId, recordedAt],
  )
  const feed = await fetchActivityFeed(organizationId, { types: ['INCIDENT'], limit: 99 })
  // The id in the feed has a prefix in front of the row's own id.
  expect(feed.find((item) => item.id.endsWith(String(id)))?.timestamp).toBe(recordedAt)
})

it('reads only the kinds that are asked for, and pages through them', async () => {
  const scans = await fetchActivityFeed(organizationId, { types: ['SCAN'], limit: 5 })
  expect(new Set(scans.map(({ type }) => type))).toEqual(new Set(['SCAN']))
  // Offset 4 skips four items, so this page starts with the fifth of the page before, the one at
  // index 4.
  const next = await fetchActivityFeed(organizationId, { types: ['SCAN'], limit: 5, offset: 4 })
  expect(next[0]?.id).toBe(scans[4]?.id)
  // A limit of 0 is raised to 1 and not replaced by the default, which applies only when no limit
  // is given.
  expect(await fetchActivityFeed(organizationId, { limit: 0 })).toHaveLength(1)
  expect(await fetchActivityFeed(organizationId, { offset: 1000 })).toEqual([])
})

it('shows the other sources when one fails, keeps nothing of that, and fails when all do', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const refuse = () => new Response('{"message":"Overloaded"}', { status: 400 })
  // Only the log entries are refused; undefined leaves the other requests alone.
  interceptRequests(({ url }) => (url.pathname.endsWith('/log_entries') ? refuse() : undefined))
  const partial = await fetchActivityFeed(organizationId, { limit: 100 })
  expect(partial.length).toBeGreaterThan(0)
  // The options are the same as for the partial feed. Had that been cached, this call would return
  // it instead of failing.
  interceptRequests(refuse)
  await expect(fetchActivityFeed(organizationId, { limit: 100 })).rejects.toThrow('Overloaded')
  await expect(fetchTodayScansCount(organizationId)).rejects.toThrow('Overloaded')
  await expect(fetchTodayHoursLogged(organizationId)).rejects.toThrow('Overloaded')
})

it('counts scans and hours of the last 24 hours', async () => {
  // Scans are chosen by when they happened and hours by when the report was written, as in the two
  // functions under test.
  const expected = await readRow<{ scans: number; hours: number }>(
    `select (select least(count(*), 100)::int from log_entries where type = 'SCAN' and organization_id = $1
        and timestamp > now() - interval '1 day') as scans,
      (select sum(duration_hours) from shift_reports where organization_id = $1
        and created_at > now() - interval '1 day') as hours`,
    [organizationId],
  )
  expect(await fetchTodayScansCount(organizationId)).toBe(expected.scans)
  expect(await fetchTodayHoursLogged(organizationId)).toBe(expected.hours)
})
