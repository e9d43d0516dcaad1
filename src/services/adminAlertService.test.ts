import { beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { backend, holdAnswers, interceptRequests, signIn } from '../testing/backend'
import { readMails } from '../testing/functions'
import { findPerson, readRow } from '../testing/rows'
import type { AdminAlertType } from '../types/alert'
import { wait } from '../utils/wait'
import {
  createAdminAlert,
  createLocationMismatchAlert,
  findOwnCall,
  notifyAdminOfAlert,
  raiseAlertSurely,
} from './adminAlertService'
import { readStoredAlerts } from './alerts/adminAlertList'

vi.mock('../utils/wait', () => ({ wait: vi.fn(async () => {}) }))

let officer: { id: string; organizationId: string }

beforeAll(async () => {
  officer = await findPerson('officer')
  const admin = await findPerson('admin')
  await backend.sql("insert into device_tokens (user_id, token, platform) values ($1, 'phone', 'android')", [admin.id])
  await signIn('officer')
})

beforeEach(async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  localStorage.removeItem('tq_admin_alerts')
  await backend.sql('delete from admin_alerts')
})

const raise = (type: AdminAlertType, id?: string) =>
  createAdminAlert({ id, type, details: 'Help '.repeat(50), officerId: officer.id, metadata: { siteName: 'Mill' } })
const readAlerts = () => backend.sql<{ id: string }>('select id from admin_alerts')
const readPushes = () => backend.sql<{ payload: object }>("select payload from outbox where kind = 'push'")

it('knows since when a call for help waits for its answer, and who has given it', async () => {
  expect(await findOwnCall(officer.id)).toEqual({ openSince: null, answered: null })
  await raise('EMERGENCY')
  await backend.sql(`update admin_alerts set "timestamp" = now() - interval '11 minutes'`)
  const call = await findOwnCall(officer.id)
  expect(Date.now() - Number(call.openSince)).toBeGreaterThan(600_000)
  await raise('EMERGENCY')
  expect(await findOwnCall(officer.id), 'after a second call').toEqual(call)
  await backend.sql("update admin_alerts set answered_at = now(), answered_by_name = 'Dana'")
  expect(await findOwnCall(officer.id)).toEqual({ openSince: null, answered: { id: expect.any(String), by: 'Dana' } })
})

it('tells the administrators by push and mail, and leaves no alarm on the own device', async () => {
  const id = crypto.randomUUID()
  await notifyAdminOfAlert('FIRE', 'Ann at Mill: Smoke <dense>', officer.id, {
    siteName: 'Mill & Co',
    incidentId: id,
    severity: 'HIGH',
    occurredAt: 0,
  })
  expect(readStoredAlerts()).toEqual([])
  const { details, occurred_at } = await readRow<{ details: string; occurred_at: string }>(
    'select details, occurred_at from admin_alerts where id = $1',
    [id],
  )
  expect([details, new Date(occurred_at).getTime()]).toEqual(['Ann at Mill: Smoke <dense>', 0])
  // The answer does not wait for them.
  await vi.waitFor(async () => expect((await readMails())[0]).toHaveProperty('subject'), 10_000)
  const [mail] = await readMails()
  const { name } = await readRow<{ name: string }>('select name from profiles where id = $1', [officer.id])
  expect(mail).toMatchObject({ to: ['admin@demo.test'], subject: `[ALERT] ${name} at Mill & Co: FIRE` })
  expect(mail?.html).toContain('Smoke &lt;dense&gt;')
  expect(mail?.text).toContain(new Date(0).toLocaleString())
  expect(mail?.text, 'not as news').toMatch(/^Time: .+, reached the office \d+h \d+m later$/m)
  const path = `/dashboard?incident=${id}#/incidents`
  expect(mail?.text).toMatch(new RegExp(`View Incident: http.*${path.replace('?', '\\?')}`))
  const body = expect.stringMatching(/^\d+h \d+m ago: Ann at Mill: Smoke <dense>$/)
  await vi.waitFor(async () =>
    expect(await readPushes()).toEqual([
      {
        payload: {
          tokens: ['phone'],
          title: 'Alert: FIRE',
          body,
          data: { alertId: id, alertType: 'FIRE', channelId: 'incident_alerts', path, text: body },
        },
      },
    ]),
  )
})

it.each(['twice', 'cut', 'cut-after'] as const)('is raised once when every other request is %s', async (fault) => {
  let requests = 0
  interceptRequests(({ url }) => (url.pathname.endsWith('/raise-alert') && requests++ % 2 === 0 ? fault : undefined))
  expect(await raise('EMERGENCY')).toEqual({ success: true })
  expect(await readAlerts()).toHaveLength(1)
})

it('waits for the end of a dead spot, and then tells once', async () => {
  let tries = 0
  interceptRequests(({ url }) => (url.pathname.endsWith('/raise-alert') && tries++ < 5 ? 'cut-after' : undefined))
  await raiseAlertSurely({ type: 'SHIFT_ENDED_OFF_SITE', details: 'Ann left early', officerId: officer.id })
  expect([tries, vi.mocked(wait).mock.calls.flat().includes(60_000)]).toEqual([6, true])
  expect(await readAlerts()).toHaveLength(1)
})

it('drops one that has become untrue during the dead spot', async () => {
  let tries = 0
  interceptRequests(({ url }) => (url.pathname.endsWith('/raise-alert') && tries++ < 5 ? 'cut' : undefined))
  const alert = { type: 'MISSED_SCAN', details: 'Ann missed the gate', officerId: officer.id } as const
  await raiseAlertSurely(alert, async () => tries > 1)
  expect(await readAlerts()).toHaveLength(0)
})

it('accuses nobody before it could ask whether the alert is true', async () => {
  const isUntrue = vi.fn().mockRejectedValueOnce(new TypeError('Failed to fetch')).mockResolvedValue(true)
  await raiseAlertSurely({ type: 'MISSED_SCAN', details: 'Ann missed the gate', officerId: officer.id }, isUntrue)
  expect(isUntrue).toHaveBeenCalledTimes(2)
  expect(await readAlerts()).toHaveLength(0)
})

it('reports a failure where no answer comes', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const release = holdAnswers('/raise-alert')
  const result = raise('SHIFT_ENDED_OFF_SITE')
  await vi.advanceTimersByTimeAsync(30_000)
  vi.useRealTimers()
  expect(await result).toMatchObject({ success: false, authError: false })
  release()
})

it('reports a refused alert', async () => {
  const { id, organizationId } = await findPerson('otherOfficer')
  const inAnothersName = createAdminAlert({ type: 'EMERGENCY', details: 'Help', officerId: id, organizationId })
  expect(await inAnothersName).toMatchObject({ success: false, authError: false })
  expect(await backend.sql('select id from admin_alerts where officer_id = $1', [id])).toEqual([])
})

it.each([
  [999.6, undefined, '1000m'],
  [1000, 50, '1.0km'],
  [700, 51, null],
])('tells of a patrol begun %f m away with an accuracy of %s m: %s', async (distanceMeters, gpsAccuracy, distance) => {
  const place = { lat: 1, lng: 2 }
  const result = await createLocationMismatchAlert({
    guardId: officer.id,
    guardName: 'Ann',
    siteName: 'Mill',
    siteId: 's',
    distanceMeters,
    gpsAccuracy,
    guardLocation: place,
    siteLocation: place,
    organizationId: officer.organizationId,
  })
  const rows = await backend.sql<{ details: string; metadata: object }>('select details, metadata from admin_alerts')
  if (!distance) return expect([result.error, rows]).toEqual(['Low GPS accuracy', []])
  expect(rows[0]?.details).toBe(
    `Ann started patrol at "Mill" but GPS shows they are ${distance} away. Site location may need to be updated, or guard may not be at the correct location.`,
  )
  expect(rows[0]?.metadata).toMatchObject({ siteId: 's', siteName: 'Mill', distanceMeters, guardLocation: place })
})

it('keeps alerts on the device alone without a backend', async () => {
  vi.stubEnv('VITE_BACKEND_URL', '')
  vi.resetModules()
  const mock = await import('./adminAlertService')
  const { readStoredAlerts: readList } = await import('./alerts/adminAlertList')
  expect(await mock.createAdminAlert({ type: 'FIRE', details: 'Smoke', officerId: 'G-1' })).toEqual({ success: true })
  expect(readList()).toMatchObject([{ type: 'FIRE', officer_id: 'G-1', timestamp: expect.any(String) }])
})
