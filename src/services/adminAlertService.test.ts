import { beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { backend, holdAnswers, interceptRequests, signIn } from '../testing/backend'
import { findPerson, readRow } from '../testing/rows'
import type { AdminAlertType } from '../types/alert'
import { readStoredAlerts } from './adminAlertList'
import { notifyAdminOfAlert } from './adminAlertMailService'
import { createAdminAlert, createLocationMismatchAlert } from './adminAlertService'

vi.mock('../utils/wait', () => ({ wait: vi.fn(async () => {}) }))

let officer: { id: string; organizationId: string }

beforeAll(async () => {
  officer = await findPerson('officer')
  const admin = await findPerson('admin')
  await backend.sql("insert into device_tokens (user_id, token, platform) values ($1, 'phone', 'android')", [admin.id])
  await signIn('officer')
})

beforeEach(async () => {
  localStorage.removeItem('tq_admin_alerts')
  await backend.sql('delete from admin_alerts')
  await backend.sql('delete from outbox')
})

const raise = (type: AdminAlertType, organizationId: string | undefined = officer.organizationId) =>
  createAdminAlert({ type, details: 'Help '.repeat(50), officerId: officer.id, organizationId, metadata: { a: 1 } })
const readPushes = () => backend.sql<{ payload: object }>("select payload from outbox where kind = 'push'")

it('reaches the database, the device and the phones of the administrators', async () => {
  const hear = vi.fn()
  window.addEventListener('tq_alert_update', hear, { once: true })
  expect(await raise('EMERGENCY')).toEqual({ success: true })
  const { id, ...row } = await readRow('select id, type, officer_id, metadata, read from admin_alerts')
  expect(row).toEqual({ type: 'EMERGENCY', officer_id: officer.id, metadata: { a: 1 }, read: false })
  expect(readStoredAlerts()).toEqual([
    expect.objectContaining({ id, type: 'EMERGENCY', timestamp: expect.any(Number) }),
  ])
  expect(hear).toHaveBeenCalled()
  // The function has to start first.
  await vi.waitFor(async () => expect(await readPushes()).toHaveLength(1), 10_000)
  expect((await readPushes())[0]?.payload).toEqual({
    tokens: ['phone'],
    title: 'EMERGENCY ALERT',
    body: 'Help '.repeat(40),
    data: { alertType: 'EMERGENCY', channelId: 'emergency_alerts' },
  })
})

it('rings once although the first push breaks off', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  let tries = 0
  interceptRequests(({ url }) =>
    url.pathname.endsWith('/send-push-notification') && tries++ < 2 ? (tries === 1 ? 'cut' : 'cut-after') : undefined,
  )
  await raise('EMERGENCY')
  await vi.waitFor(() => expect(tries).toBe(3), 10_000)
  await vi.waitFor(async () => expect(await readPushes()).toHaveLength(1))
})

it('still calls for help when the device has no room for its copy', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const store = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new Error('Quota exceeded')
  })
  expect(await raise('GUARD_UNRESPONSIVE')).toEqual({ success: true })
  store.mockRestore()
  await vi.waitFor(async () => expect(await readPushes()).toHaveLength(1))
})

it('keeps the newest hundred, and gives up an unreadable list', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  localStorage.setItem('tq_admin_alerts', '{broken')
  await raise('MISSED_CHECKPOINT')
  expect(readStoredAlerts()).toHaveLength(1)
  const old = Array.from({ length: 100 }, (_, index) => ({ id: String(index) }))
  localStorage.setItem('tq_admin_alerts', JSON.stringify(old))
  await raise('MISSED_CHECKPOINT')
  expect([readStoredAlerts().length, readStoredAlerts().at(-1)?.id]).toEqual([100, '98'])
})

it.each(['twice', 'cut', 'cut-after'] as const)('is raised once when every other request is %s', async (fault) => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  let requests = 0
  interceptRequests(({ url }) => (url.pathname.endsWith('/admin_alerts') && requests++ % 2 === 0 ? fault : undefined))
  expect(await raise('FIRE')).toEqual({ success: true })
  await notifyAdminOfAlert('FIRE', 'Smoke', officer.id, { organizationId: officer.organizationId, guardName: 'Ann' })
  expect(await backend.sql('select id from admin_alerts')).toHaveLength(2)
})

it('reports a failure where no answer comes', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const release = holdAnswers('/admin_alerts')
  const result = raise('SHIFT_ENDED_OFF_SITE')
  await vi.advanceTimersByTimeAsync(30_000)
  vi.useRealTimers()
  expect(await result).toMatchObject({ success: false, authError: false })
  release()
})

it('reports a refused alert and leaves the list alone', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const { id, organizationId } = await findPerson('otherOfficer')
  const inAnothersName = createAdminAlert({ type: 'EMERGENCY', details: 'Help', officerId: id, organizationId })
  expect(await inAnothersName).toMatchObject({ success: false, authError: false })
  interceptRequests(() => 'cut')
  expect(await raise('EMERGENCY')).toMatchObject({ success: false, authError: false })
  expect(readStoredAlerts()).toEqual([])
})

it.each([
  [999.6, undefined, '1000m'],
  [1000, 50, '1.0km'],
  [700, 51, null],
])('tells of a patrol begun %f m away with an accuracy of %s m: %s', async (distanceMeters, gpsAccuracy, distance) => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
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
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.stubEnv('VITE_BACKEND_URL', '')
  vi.resetModules()
  const mock = await import('./adminAlertService')
  expect(await mock.createAdminAlert({ type: 'FIRE', details: 'Smoke', officerId: 'G-1' })).toEqual({ success: true })
  expect(readStoredAlerts()).toMatchObject([{ type: 'FIRE', officer_id: 'G-1', timestamp: expect.any(String) }])
})
