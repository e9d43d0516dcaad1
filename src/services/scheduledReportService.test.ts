/*
 * Runs the schedule service against the testing backend: creating, changing, merging with a
 * colleague's edits, reading deliveries and sending at once. The administrator signs in once for
 * the whole file, and most schedules made here are not removed, so tests look up their own by id
 * or name instead of counting all rows. Where an answer must be lost or made up, an interceptor
 * takes the place of the network, and it is cleared before the same test needs a real answer.
 */
import { beforeAll, describe, expect, it } from 'vitest'
import { backend, interceptRequests, signIn, trackRequests } from '../testing/backend'
import { addSite, findPerson, readRow } from '../testing/rows'
import type { ScheduledReportInput } from '../types/scheduledReport'
import {
  addSiteToScheduledReport,
  createScheduledReport,
  deleteScheduledReport,
  fetchScheduledReportById,
  fetchScheduledReportLogs,
  fetchScheduledReports,
  saveScheduledReport,
  sendScheduledReportNow,
  toggleScheduledReportActive,
  updateScheduledReport,
} from './scheduledReportService'

/**
 * Names no sites, guards or times, so the first test can see which defaults are filled in. The
 * other tests spread it and override what they need.
 */
const INPUT: ScheduledReportInput = {
  name: 'Night shifts',
  reportType: 'shift_summary',
  frequency: 'weekly',
  recipients: ['client@mill.test'],
}

let admin: { id: string; organizationId: string }

beforeAll(async () => {
  await signIn('admin')
  admin = await findPerson('admin')
})

it('keeps schedules with everything on and the backend in charge of the times', async () => {
  const created = await createScheduledReport(admin.organizationId, INPUT)
  expect(created).toMatchObject({
    ...INPUT,
    ...{ organizationId: admin.organizationId, createdBy: admin.id, isActive: true },
    ...{ includePdf: true, includeCharts: true, siteIds: null, guardIds: null },
    ...{ dayOfWeek: 1, dayOfMonth: 1, hourOfDay: 8, timezone: 'America/Los_Angeles' },
    ...{ sendCount: 0, lastSentAt: null, nextScheduledAt: expect.any(String) },
  })
  expect((await fetchScheduledReports())[0]).toEqual(created)

  const paused = await toggleScheduledReportActive(created.id, false)
  // `toEqual` on the whole row proves that pausing touches nothing but these three fields; a
  // paused schedule has no next time.
  expect(paused).toEqual({ ...created, isActive: false, nextScheduledAt: null, updatedAt: expect.any(String) })
  // An empty list and hour 0 are real values and must be stored, not mistaken for fields left out.
  // The name is not sent and stays, and an update does not wake a paused schedule.
  const changed = await updateScheduledReport(created.id, { recipients: [], siteIds: null, hourOfDay: 0 })
  expect(changed).toMatchObject({ name: INPUT.name, recipients: [], hourOfDay: 0, isActive: false })
  expect(await updateScheduledReport(created.id, {}), 'nothing to change').toMatchObject({ id: created.id })

  await deleteScheduledReport(created.id)
  expect(await fetchScheduledReportById(created.id)).toBeNull()
  // Reading a deleted schedule gives null, but changing one must fail, or the user would believe
  // the edit was kept.
  await expect(updateScheduledReport(created.id, { name: 'Gone' })).rejects.toThrow(/^Nothing was changed/)
})

it('stores one schedule, as it was sent last, though the answers to the first tries were lost', async () => {
  // The caller picks the id and uses it for both tries, which is how the second can meet the row
  // of the first instead of adding another.
  const id = crypto.randomUUID()
  const create = (name: string) => createScheduledReport(admin.organizationId, { ...INPUT, id, name })
  // The creation reaches the backend and only its answer is lost, so the caller sees a failure
  // although the row may exist.
  interceptRequests(({ method }) => (method === 'POST' ? 'cut-after' : undefined))
  await expect(create('Sent first')).rejects.toThrow()
  interceptRequests(null)
  await create('Sent last')
  const names = (await fetchScheduledReports()).map(({ name }) => name).filter((name) => name.startsWith('Sent'))
  expect(names).toEqual(['Sent last'])
})

it('keeps whom a colleague has added or taken away since a form was opened', async () => {
  const recipients = ['client@mill.test', 'former@mill.test']
  const opened = await createScheduledReport(admin.organizationId, { ...INPUT, recipients })
  await updateScheduledReport(opened.id, { name: 'Nights', recipients: ['client@mill.test', 'new@mill.test'] })
  // The form is compared with what it was opened with: it drops client@ and adds third@. Applied
  // to the stored client@ and new@, this leaves new@ and third@. The form still lists former@, but
  // that is no change of its own, so the colleague's removal stands. The name equals the opened
  // one too, hence "Nights" survives.
  const saved = await saveScheduledReport({ ...INPUT, recipients: ['former@mill.test', 'third@mill.test'] }, opened)
  expect(saved).toMatchObject({ name: 'Nights', recipients: ['new@mill.test', 'third@mill.test'] })

  const addPlace = (name: string) => addSite(admin.organizationId, name)
  const [first, second, third] = [await addPlace('Mill'), await addPlace('Dock'), await addPlace('Annex')]
  const chosen = await updateScheduledReport(opened.id, { siteIds: [first, second] })
  await updateScheduledReport(opened.id, { siteIds: [first] })
  // Adds to the list as stored now: second is already gone, so first and third remain.
  await addSiteToScheduledReport(opened.id, third)
  expect((await fetchScheduledReportById(opened.id))?.siteIds).toEqual([first, third])
  await updateScheduledReport(opened.id, { siteIds: [first] })
  // Opened with first and second, this form takes first away, while the colleague has already
  // removed second. Merged, no site would be left, and a schedule without sites covers all of
  // them, so saving has to fail.
  const leaving = saveScheduledReport({ ...INPUT, siteIds: [second] }, chosen)
  await expect(leaving, 'or the client would read of all sites').rejects.toThrow(/^Somebody else has changed/)
})

it('takes other readers for a report whose sites were deleted, which stays stopped', async () => {
  const siteIds = [await addSite(admin.organizationId, 'Quay')]
  const { id } = await createScheduledReport(admin.organizationId, { ...INPUT, siteIds })
  // Deletes the site behind the service's back, which leaves the schedule pointing at an id that
  // no longer exists.
  await backend.sql('delete from sites where id = any ($1)', [siteIds])
  const stopped = await fetchScheduledReportById(id)
  const changes = { ...INPUT, siteIds, recipients: ['new@mill.test'] }
  // The old site id is sent back unchanged and must not block the new recipient, nor may the save
  // start the schedule again.
  expect(stopped && (await saveScheduledReport(changes, stopped))).toMatchObject({ ...changes, isActive: false })
})

// 301 characters is one past the limit. The blank first recipient is not complained about but
// still counts, so the faulty address is number 2.
it.each([
  [{ name: ' ' }, 'Report name is required'],
  [{ name: 'x'.repeat(301) }, 'Report name must be 300 characters or less'],
  [{ recipients: ['', 'client@mill'] }, 'Recipient 2 is not a valid email address'],
])('refuses %j before any request', async (changes, message) => {
  const requests = await trackRequests(async () => {
    await expect(createScheduledReport(admin.organizationId, { ...INPUT, ...changes })).rejects.toThrow(message)
    // The id belongs to a person, not a schedule, which does not matter because the check fails
    // before anything is sent.
    await expect(updateScheduledReport(admin.id, changes)).rejects.toThrow(message)
  })
  expect(requests).toEqual([])
})

it('reads the latest deliveries first', async () => {
  const { id } = await readRow<{ id: string }>("select id from scheduled_reports where name = 'Payroll hours'")
  // Gives just the schedule and a status, so the expectations below also show what a delivery's
  // other fields hold when nothing was recorded.
  await backend.sql("insert into scheduled_report_logs (scheduled_report_id, status) values ($1, 'failed')", [id])
  const logs = await fetchScheduledReportLogs(id)
  expect(logs.map(({ status }) => status)).toEqual(['failed', 'success'])
  expect(logs[0]).toMatchObject({ recipientsSent: [], recipientsFailed: [], metricsSnapshot: {}, errorMessage: null })
  expect(await fetchScheduledReportLogs(id, 1)).toHaveLength(1)
})

describe('Sending now', () => {
  // Each row pairs an answer with its result. An error without `success` means failure; `queued:
  // 'yes'` and `jobId: 7` have the wrong types and are dropped; a failure may still be queued; an
  // empty answer counts as success.
  it.each([
    [{ error: 'No recipients' }, { success: false, error: 'No recipients' }],
    [
      { alreadyQueued: true, queued: 'yes', jobId: 7, message: 'Soon' },
      { success: true, alreadyQueued: true, message: 'Soon' },
    ],
    [
      { success: false, queued: true, jobId: 'J-1' },
      { success: false, queued: true, jobId: 'J-1' },
    ],
    [null, { success: true }],
  ])('reads the answer %j', async (answer, result) => {
    interceptRequests(({ url }) => (url.pathname.startsWith('/functions/') ? Response.json(answer) : undefined))
    expect(await sendScheduledReportNow('id')).toEqual(result)
  })

  it('tells a lost connection in its result', async () => {
    interceptRequests(({ url }) => (url.pathname.startsWith('/functions/') ? 'cut' : undefined))
    const error = 'Unable to connect. Please check your internet.'
    // The call resolves even without a connection, so callers must look at `success` rather than
    // wait for a rejection.
    expect(await sendScheduledReportNow('id')).toEqual({ success: false, error })
  })
})
