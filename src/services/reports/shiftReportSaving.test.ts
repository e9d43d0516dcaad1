/*
 * Tests how shift reports are saved, how they wait on the device when the backend does not take
 * them, and how they are sent later. The tests work against a backend with real tables, signed in
 * as an officer, and disturb single requests to imitate lost answers, hanging lines and refusals.
 * Each report gets a shift of its own from makeParams, and counts are compared with the count
 * before, since reports of earlier tests stay in the table. The last test drops columns and must
 * remain last.
 */
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest'
import { backend, holdAnswers, interceptRequests, signIn, trackRequests } from '../../testing/backend'
import { readRow } from '../../testing/rows'
import type { LogEntry } from '../../types/log'
import type { SaveShiftReportParams } from '../../types/shiftReport'
import { offlineService } from '../offlineService'
import { findShiftReportByGuardAndTime } from '../reportService'
import { watchPendingShiftReports } from './pendingReportWatch'
import { enqueuePendingShiftReport, readPendingShiftReports } from './pendingShiftReports'
import { flushPendingShiftReports, saveShiftReport } from './shiftReportSaving'

const HOUR = 3_600_000
/**
 * Signed in once for the whole file; a test that signs in somebody else has to bring the officer
 * back.
 */
const officer = await signIn('officer')
const [profile] = await backend.sql<{ organization_id: string }>('select organization_id from profiles where id = $1', [
  officer.id,
])
const [site] = await backend.sql<{ id: string }>('select id from sites where organization_id = $1 limit 1', [
  profile?.organization_id,
])

/**
 * Counts up and is never reset, so that no two calls get the same default start.
 */
let shiftCount = 0
/** A shift of its own for each test: five hours in the early days of 2026. */
function makeParams(changes: Partial<SaveShiftReportParams> = {}): SaveShiftReportParams {
  // The first call gives 1 January at 08:00 local time; past the 31st, Date rolls over into
  // February by itself.
  const start = new Date(2026, 0, ++shiftCount, 8).getTime()
  return {
    guardId: officer.id,
    guardName: 'Marcus Reed',
    organizationId: profile?.organization_id,
    siteId: site?.id,
    summary: '# Shift',
    durationHours: 1,
    status: 'COMPLETED',
    shiftStartTime: start,
    shiftEndTime: start + 5 * HOUR,
    ...changes,
  }
}

/**
 * The type is what counts: one such entry turns the status of a saved report into INCIDENT_REVIEW.
 */
const incident: LogEntry = { id: 'i', timestamp: 0, type: 'INCIDENT', content: 'Broken lock' }
const countReports = async () =>
  Number((await backend.sql<{ count: number }>('select count(*)::int as count from shift_reports'))[0]?.count)

// No shift runs into the next one.
beforeEach(() => backend.sql('delete from shifts where user_id = $1', [officer.id]))
// Clears the waiting list, the replaced globals such as fetch, and the fake timers, each of which
// would disturb the next test.
afterEach(() => {
  localStorage.removeItem('tq_pending_shift_reports')
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

describe('saving', () => {
  it('keeps one report for each shift: two on one day, none twice', async () => {
    const before = await countReports()
    // The morning shift runs from ten to five hours ago, the evening one from two hours ago until
    // now. The first is thus long closed when it is tried again, the second is not.
    const start = Date.now() - 10 * HOUR
    const morning = makeParams({ shiftStartTime: start, shiftEndTime: start + 5 * HOUR })
    const evening = { ...morning, shiftStartTime: start + 8 * HOUR, shiftEndTime: start + 10 * HOUR }
    // The parameters say 1 hour, but the five hours between start and end win.
    expect(await saveShiftReport(morning)).toMatchObject({ durationHours: 5, status: 'COMPLETED' })
    const first = { ...evening, logs: [incident], handoffNotes: 'Key at desk' }
    expect(await saveShiftReport(first)).toMatchObject({ status: 'INCIDENT_REVIEW' })
    // The same start makes this the same shift. The second try brings no note, and so the first
    // one's note stays.
    const onOtherPhone = await saveShiftReport({ ...evening, summary: 'Second try' })
    expect(onOtherPhone).toMatchObject({ summary: 'Second try', handoffNotes: 'Key at desk' })
    // Half an hour after its end a report stays as it was filed, and a late try counts as saved.
    expect(await saveShiftReport({ ...morning, summary: 'Late try' })).toMatchObject({ summary: '# Shift' })
    expect(await countReports()).toBe(before + 2)
  })

  it.each([
    ['within minutes', 0, 'Later'],
    ['a day later', 24, 'Earlier'],
  ])('two phones that each end the shift and tell it %s lose no word and no hour', async (_, hoursAgo, summary) => {
    // The second round lies ten hours further back, so that its shift does not touch that of the
    // first: with 0 hours ago, one runs from -5 to 0 and the other from -15 to -10.
    for (const isReversed of [false, true]) {
      const end = Date.now() - (hoursAgo + (isReversed ? 10 : 0)) * HOUR
      const start = end - 5 * HOUR
      // The first phone ended the shift ten minutes earlier than the second.
      const phones = [
        { summary: 'Earlier', shiftEndTime: end - HOUR / 6, handoffNotes: 'Boiler leaks' },
        { summary: 'Later', shiftEndTime: end, handoffNotes: 'Dog on the quay' },
      ]
      const order = isReversed ? phones.toReversed() : phones
      for (const report of order) {
        const { id } = await saveShiftReport(makeParams({ shiftStartTime: start, ...report }))
        // Marks the note as read after the first report. The second report adds a note that nobody
        // has read yet, so the mark must be gone at the end.
        const read = `update shift_reports set handoff_acknowledged_by = '{"next": "10:00"}' where id = $1`
        if (report === order[0]) await backend.sql(read, [id])
      }
      // The timesheet entry of the shift is read along, since its end has to agree with that of
      // the report.
      const stored = await readRow(
        `select summary, r.shift_end_time, t.end_time, duration_hours, handoff_notes, handoff_acknowledged_by as read
         from shift_reports r join time_logs t using (shift_id) where guard_id = $1 and shift_start_time = $2`,
        [officer.id, new Date(start).toISOString()],
      )
      const endTime = new Date(end).toISOString()
      // The later end and the full 5 hours win in either order, though one phone alone would give
      // 4.83. Notes are joined in order of arrival. The text is that of the later end, except
      // where that report comes second and a day late: then the filed text stays.
      expect(stored).toEqual({
        summary: isReversed ? 'Later' : summary,
        ...{ shift_end_time: endTime, end_time: endTime, duration_hours: 5 },
        handoff_notes: order.map(({ handoffNotes }) => handoffNotes).join('\n\n'),
        read: null,
      })
    }
  })

  it('scores the shift only when timeline and checkpoints are known', async () => {
    // Empty lists count as known: nothing was recorded, and that gives a low score. A missing list
    // means that nobody knows, and gives none.
    expect(await saveShiftReport(makeParams({ logs: [], checkpoints: [] }))).toMatchObject({
      verificationConfidence: 5,
      vcTier: 'UNVERIFIED',
    })
    expect(await saveShiftReport(makeParams({ logs: [] }))).toMatchObject({ verificationConfidence: null })
  })
})

describe('a report that the backend does not take', () => {
  it('waits on the device without its pictures, with its own end, and leaves the list only once saved', async () => {
    // The first picture is embedded in the entry, the second is a path to a stored one. Only the
    // path may be kept in the small storage of the device.
    const photo = { ...incident, metadata: { photos: ['data:image/jpeg;base64,AAAA', 'a/b.jpg'] } }
    const params = makeParams({ logs: [photo], shiftEndTime: undefined })
    // The request still reaches the table and just its answer is lost, as the unchanged count at
    // the end of this test shows.
    interceptRequests(({ url }) => (url.pathname.endsWith('shift_reports') ? 'cut-after' : undefined))
    await expect(saveShiftReport(params)).rejects.toMatchObject({
      savedLocally: true,
      backupReason: 'network',
      message: 'Report saved locally and queued to retry when your connection is back.',
    })
    const [waiting] = await readPendingShiftReports()
    // The end was left open, so the moment of the first try is stored with the report. Otherwise
    // each later try would lengthen the shift.
    expect(waiting?.params).toMatchObject({ shiftEndTime: expect.any(Number) })
    expect(waiting?.params.logs?.[0]?.metadata).toEqual({ photos: ['a/b.jpg'] })

    expect(await flushPendingShiftReports()).toBe(0)
    expect(await readPendingShiftReports()).toHaveLength(1)
    interceptRequests(null)
    // Counted after the lost answers: the row is already there, and sending it again must update
    // it instead of adding one.
    const before = await countReports()
    expect(await flushPendingShiftReports()).toBe(1)
    expect(await readPendingShiftReports()).toEqual([])
    expect(await countReports()).toBe(before)
  })

  it('goes with the next administrator on the phone, unless its entries have to wait for their author', async () => {
    // Both are the officer's reports; the second has a shift id, by which its queued entries can
    // be found.
    const [quiet, busy] = [makeParams(), makeParams({ shiftId: crypto.randomUUID() })]
    for (const params of [quiet, busy]) await enqueuePendingShiftReport(params)
    await signIn('admin')
    // An entry of the officer that has not been sent. The administrator cannot send it for them,
    // so the report of that shift is held back.
    offlineService.enqueueIncident(officer.id, null, 'Knife fight', null, { shiftId: busy.shiftId })
    // Runs even if an expectation fails, so that the following tests find the officer signed in
    // and the queue empty.
    onTestFinished(async () => {
      offlineService.clearQueue()
      await signIn('officer')
    })
    expect(await flushPendingShiftReports()).toBe(1)
    expect(await readPendingShiftReports()).toMatchObject([{ params: { shiftId: busy.shiftId } }])
  })

  it('does not come back over a later try, nor over what an administrator has corrected', async () => {
    // The summary begins like an embedded picture but is plain text, and has to survive the
    // removal of pictures.
    const params = makeParams({ summary: 'data: first try', handoffNotes: 'Dog on the quay' })
    const block = () =>
      interceptRequests(({ url }) => (url.pathname.endsWith('shift_reports') ? 'cut-after' : undefined))
    block()
    await expect(saveShiftReport(params)).rejects.toMatchObject({ backupReason: 'network' })
    expect((await readPendingShiftReports())[0]?.params.summary).toBe('data: first try')
    interceptRequests(null)
    // Saving this try directly also removes the waiting one of the same shift from the list.
    const { id } = await saveShiftReport({ ...params, summary: 'Second try', handoffNotes: undefined })
    expect(await readPendingShiftReports()).toEqual([])

    // Puts the first try on the list once more, this time to meet a corrected report.
    block()
    await expect(saveShiftReport(params)).rejects.toMatchObject({ backupReason: 'network' })
    interceptRequests(null)
    // Moves the start by 37 seconds and keeps the old one as the original. The waiting report
    // knows just the old start, so it has to be matched by the original.
    const correct = `update shift_reports set is_corrected = true, summary = 'Corrected',
      original_shift_start_time = shift_start_time, shift_start_time = shift_start_time - interval '37 seconds'
      where id = $1 returning guard_id, date::text`
    const { guard_id, date } = await readRow(correct, [id])
    expect(await flushPendingShiftReports()).toBe(1)
    const stored = 'select summary, handoff_notes from shift_reports where guard_id = $1 and date = $2'
    // One row, with the corrected text: the late try was neither added as a second report nor
    // written over the first.
    expect(await backend.sql(stored, [guard_id, date])).toEqual([
      { summary: 'Corrected', handoff_notes: 'Dog on the quay' },
    ])
  })

  it('is sent at the start of the app, on a reconnection and after a sign-in', async () => {
    const page = new AbortController()
    // The order matters: the first step starts the watch, and the other two rely on it still
    // listening.
    for (const happen of [
      () => watchPendingShiftReports(page.signal),
      () => window.dispatchEvent(new Event('online')),
      () => signIn('officer'),
    ]) {
      await enqueuePendingShiftReport(makeParams())
      await happen()
      // The sending runs in the background, so the list is polled until it is empty.
      await vi.waitFor(async () => expect(await readPendingShiftReports()).toEqual([]))
    }
    // Ends the watch, which would otherwise send the waiting reports of later tests.
    page.abort()
  })

  it('does not come back over a later try that is saved while other reports are being sent', async () => {
    const params = makeParams()
    for (const waiting of [params, makeParams()]) await enqueuePendingShiftReport(waiting)
    const before = await countReports()
    // Requests get through, but their answers are held until release is called. The flush thus
    // stands still in the middle of its first report.
    const release = holdAnswers('shift_reports')
    const flush = flushPendingShiftReports()
    await vi.waitFor(async () => expect(await countReports()).toBe(before + 1))
    // Gives the direct save an undisturbed fetch, while the request already on its way is still
    // held.
    vi.unstubAllGlobals()
    const { id } = await saveShiftReport({ ...params, summary: 'Second try' })
    release()
    // Just the other report counts. The first try left the list when the later one was saved, and
    // the sender looks at the list again before each report.
    expect(await flush).toBe(1)
    expect(await readRow('select summary from shift_reports where id = $1', [id])).toEqual({ summary: 'Second try' })
  })

  it('waits on the device when the connection hangs, and is sent once it works again', async () => {
    // The real fetch is kept before it is replaced, so that requests to other tables still get
    // through.
    const { fetch } = globalThis
    const hang = vi.fn(() => new Promise(() => {}))
    vi.stubGlobal('fetch', (...request: Parameters<typeof fetch>) =>
      String(request[0]).includes('shift_reports') ? hang() : fetch(...request),
    )
    // Only the timeouts are faked; Date goes on with the real time.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
    const save = saveShiftReport(makeParams()).catch((error) => error)
    // A save that somebody waits for gives up within ten seconds.
    await vi.advanceTimersByTimeAsync(10_000)
    expect(await save).toMatchObject({ backupReason: 'network' })
    const flush = flushPendingShiftReports()
    await vi.waitFor(() => expect(hang).toHaveBeenCalledTimes(2))
    // A report from the list is given a full minute before it counts as failed.
    await vi.advanceTimersByTimeAsync(60_000)
    expect(await flush).toBe(0)
    vi.unstubAllGlobals()
    expect(await flushPendingShiftReports()).toBe(1)
  })

  it('waits on the device at once where there is no network', async () => {
    const isOnline = vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)
    const save = () => expect(saveShiftReport(makeParams())).rejects.toMatchObject({ backupReason: 'network' })
    // Not one request may go out, not even to renew the sign-in.
    expect(await trackRequests(save)).toEqual([])
    // Has to come before the flush, which would fail as well while the browser says that it is
    // offline.
    isOnline.mockRestore()
    expect(await flushPendingShiftReports()).toBe(1)
  })

  it('is given the time that a slow line needs, and whoever comes meanwhile waits for it', async () => {
    await enqueuePendingShiftReport(makeParams())
    const before = await countReports()
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
    const release = holdAnswers('shift_reports')
    const flush = flushPendingShiftReports()
    // Joins the flush that is already running instead of starting one, and so gets the same count.
    const second = flushPendingShiftReports()
    await vi.waitFor(async () => expect(await countReports()).toBe(before + 1))
    // Half of the minute that a report from the list is given, yet longer than a direct save would
    // wait.
    await vi.advanceTimersByTimeAsync(30_000)
    release()
    expect([await flush, await second]).toEqual([1, 1])
  })

  it('is not called saved when the device cannot keep it', async () => {
    interceptRequests(({ url }) => (url.pathname.endsWith('shift_reports') ? 'cut' : undefined))
    // Fails once, like a full storage. The report can then be neither sent nor kept.
    vi.spyOn(localStorage, 'setItem').mockImplementationOnce(() => {
      throw new DOMException('full', 'QuotaExceededError')
    })
    // The error of the request itself comes through, and not the one that says the report is safe
    // on the device.
    await expect(saveShiftReport(makeParams())).rejects.toThrow(/^Failed to save shift report: .*Failed to fetch/)
  })

  it("waits too when refused for missing rights, and another person's stays untouched", async () => {
    // The report names an officer other than the signed-in one, which the backend refuses.
    const foreign = makeParams({ guardId: crypto.randomUUID() })
    await expect(saveShiftReport(foreign)).rejects.toMatchObject({ backupReason: 'schema' })
    expect(await flushPendingShiftReports()).toBe(0)
    expect(await readPendingShiftReports()).toHaveLength(1)
  })
})

describe('finding the report of a timesheet entry', () => {
  // The report runs from 08:00 to 13:00. The entries last one hour and begin a second short of two
  // minutes later, at 10:00 within the shift, and at 14:00 after its end.
  it.each([
    ['by its start, two minutes apart at most', 119_000, true],
    ['on the same day when the times overlap', 2 * HOUR, true],
    ['never that of another shift', 6 * HOUR, false],
  ])('%s', async (_, laterMs, isFound) => {
    const params = makeParams()
    const report = await saveShiftReport(params)
    const start = (params.shiftStartTime ?? 0) + laterMs
    const found = await findShiftReportByGuardAndTime(officer.id, start, profile?.organization_id ?? '', start + HOUR)
    expect(found?.id).toBe(isFound ? report.id : undefined)
  })
})

// Last, since it takes columns away.
it('goes down to what an older table can hold, with the handoff in the text', async () => {
  // The full insert now names a column that is gone, so the next payload with fewer fields is
  // tried. It carries the note in the summary, trimmed, and addressed to all since no officer was
  // named.
  await backend.sql('alter table shift_reports drop column handoff_to_guard_name')
  expect(await saveShiftReport(makeParams({ handoffNotes: ' Key at desk ' }))).toMatchObject({
    summary: '# Shift\n\n---\nHandoff Notes (All incoming officers)\nKey at desk',
    durationHours: 5,
  })
  // With it go the rules by which officers file and read their reports.
  await backend.sql('alter table shift_reports drop column shift_end_time cascade')
  // Without a policy the table would refuse the officer for missing rights, and the test would not
  // get as far as the missing column.
  await backend.sql('create policy "As they were" on shift_reports using (true)')
  // The end is left out of the insert, and the mapped report has none.
  expect(await saveShiftReport(makeParams())).toMatchObject({ summary: '# Shift', shiftEndTime: undefined })
})
