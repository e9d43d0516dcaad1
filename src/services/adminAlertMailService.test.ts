import { beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { backend, interceptRequests, signIn, trackRequests } from '../testing/backend'
import { readMails } from '../testing/functions'
import { findPerson, readRow } from '../testing/rows'
import { alertAdministrators, notifyAdminOfAlert } from './adminAlertMailService'

vi.mock('../utils/wait', () => ({ wait: vi.fn(async () => {}) }))

let officerId: string

beforeAll(async () => {
  officerId = (await findPerson('officer')).id
  await signIn('officer')
})

beforeEach(async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.spyOn(console, 'error').mockImplementation(() => {})
  await backend.sql('delete from admin_alerts')
  await backend.sql('delete from outbox')
})

const notify = () =>
  notifyAdminOfAlert('FIRE', 'Smoke <dense>', officerId, {
    siteName: 'Mill & Co',
    incidentId: 'i-1',
    occurredAt: 0,
    metadata: { photos: 2, siteName: 'Older name' },
  })

it('records the alert and mails it to the administrators', async () => {
  await notify()
  const { metadata } = await readRow<{ metadata: object }>('select metadata from admin_alerts')
  expect(metadata).toEqual({
    photos: 2,
    siteName: 'Mill & Co',
    incidentId: 'i-1',
    actionUrl: `${window.location.origin}/dashboard?incident=i-1#/incidents`,
    occurredAt: new Date(0).toLocaleString(),
  })
  // The function has to start first.
  await vi.waitFor(async () => expect(await readMails()).toHaveLength(1), 10_000)
  const { name } = await readRow<{ name: string }>('select name from profiles where id = $1', [officerId])
  const [mail] = await readMails()
  expect(mail).toMatchObject({ to: ['admin@demo.test'], subject: `[ALERT] FIRE at Mill & Co: ${name}` })
  expect(mail?.html).toContain('Smoke &lt;dense&gt;')
  expect(mail?.text).toContain('View Incident: http')
})

it('rings for a missed checkpoint and for an officer who is not heard of', async () => {
  const { id, organizationId } = await findPerson('admin')
  await backend.sql("insert into device_tokens (user_id, token, platform) values ($1, 'phone', 'android')", [id])
  await backend.sql('update organizations set push_notification_settings = $1 where id = $2', [
    { notifyOnMissedCadence: true },
    organizationId,
  ])
  for (const type of ['MISSED_SCAN', 'HEARTBEAT_FAILURE', 'GPS_OVERRIDE'] as const) {
    await notifyAdminOfAlert(type, type, officerId)
  }
  const readPushes = () => backend.sql("select payload ->> 'body' as text from outbox where kind = 'push' order by 1")
  await vi.waitFor(async () =>
    expect(await readPushes()).toEqual([{ text: 'HEARTBEAT_FAILURE' }, { text: 'MISSED_SCAN' }]),
  )
  // The mails are still on their way, and must not arrive in the next test.
  await vi.waitFor(async () => expect(await readMails()).toHaveLength(3))
})

it('leaves out administrators who were removed or have no proper address', async () => {
  await backend.sql("update profiles set role = 'ADMIN', is_active = false where email = 'elena.torres@demo.test'")
  const { organizationId } = await findPerson('officer')
  const id = crypto.randomUUID()
  await backend.sql("insert into auth.users (id, email) values ($1, 'broken@demo.test')", [id])
  await backend.sql("update profiles set role = 'ADMIN', organization_id = $1, email = 'a@b, c@d' where id = $2", [
    organizationId,
    id,
  ])
  await notify()
  await vi.waitFor(async () => expect((await readMails()).map(({ to }) => to)).toEqual([['admin@demo.test']]))
})

it('reaches more administrators than one mail can', async () => {
  await backend.sql(
    "insert into auth.users (id, email) select gen_random_uuid(), n || '@large.test' from generate_series(1, 50) n",
  )
  const moveTo = (organizationId: unknown) =>
    backend.sql("update profiles set role = 'ADMIN', organization_id = $1 where email like '%@large.test'", [
      organizationId,
    ])
  await moveTo((await findPerson('officer')).organizationId)
  await notify()
  await vi.waitFor(async () => expect((await readMails()).flatMap(({ to }) => to)).toHaveLength(51))
  await moveTo(null)
})

it('mails although the record fails', async () => {
  interceptRequests(({ url }) =>
    url.pathname.endsWith('/admin_alerts') ? Response.json({ message: 'Full' }, { status: 500 }) : undefined,
  )
  await notify()
  await vi.waitFor(async () => expect(await readMails()).toHaveLength(1))
})

it.each([
  ['breaks off', () => 'cut' as const],
  ['finds the backend in trouble', () => Response.json({ message: 'Busy' }, { status: 503 })],
])('reaches them once, whichever request %s', async (_, fail) => {
  const paths = ['/auth/v1/user', '/rest/v1/profiles', '/rest/v1/admin_alerts', '/functions/v1/send-email']
  for (const path of paths) {
    await backend.sql('delete from admin_alerts')
    await backend.sql('delete from outbox')
    let count = 0
    interceptRequests(({ url }) => (url.pathname === path && count++ === 0 ? fail() : undefined))
    await notify()
    await vi.waitFor(async () => expect([path, (await readMails()).length]).toEqual([path, 1]))
    expect(await backend.sql('select id from admin_alerts')).toHaveLength(1)
  }
})

it('asks again where no answer comes', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const { fetch } = globalThis
  vi.stubGlobal('fetch', () => {
    vi.stubGlobal('fetch', fetch)
    return new Promise(() => {})
  })
  const notified = notify()
  await vi.advanceTimersByTimeAsync(30_000)
  vi.useRealTimers()
  await notified
  await vi.waitFor(async () => expect(await readMails()).toHaveLength(1))
})

it('knows nobody to tell for an officer whose profile it cannot read', async () => {
  await notifyAdminOfAlert('MISSED_SCAN', 'Gate', (await findPerson('otherOfficer')).id)
  expect(console.warn).toHaveBeenLastCalledWith(expect.anything(), expect.stringContaining('No admin emails found'))
  expect([await backend.sql('select id from admin_alerts'), await readMails()]).toEqual([[], []])
})

it('asks three times on a dead connection, not twelve', async () => {
  interceptRequests(({ url }) => (url.pathname.endsWith('/profiles') ? 'cut' : undefined))
  const requests = await trackRequests(notify)
  expect(requests.filter((request) => request.endsWith('/profiles'))).toHaveLength(3)
})

it('mails later what found no connection at the first time', async () => {
  const id = crypto.randomUUID()
  const raise = () => alertAdministrators('FIRE', 'Smoke', officerId, {}, id)
  interceptRequests(({ url }) => (/admin_alerts|send-email/.test(url.pathname) ? 'cut' : undefined))
  await expect(raise()).rejects.toThrow('Failed to fetch')
  const failure = [expect.anything(), 'Failed to send alert email:', expect.anything()]
  await vi.waitFor(() => expect(console.error).toHaveBeenCalledWith(...failure))
  interceptRequests(null)
  await raise()
  await vi.waitFor(async () => expect(await readMails()).toHaveLength(1))
})
