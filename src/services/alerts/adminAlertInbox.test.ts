import { beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { backend, interceptRequests, signedInClient, signIn } from '../../testing/backend'
import { changeUnheard, findPerson, readRow } from '../../testing/rows'
import type { AdminAlert } from '../../types/alert'
import { setIncidentReviewed } from '../incidentService'
import { answerAdminAlert, isSilenceTold, receiveAdminAlerts } from './adminAlertInbox'
import { changeStoredAlerts, readStoredAlerts } from './adminAlertList'

let officer: { id: string; organizationId: string }
let phone: Awaited<ReturnType<typeof signedInClient>>

beforeAll(async () => {
  await signIn('admin')
  officer = await findPerson('officer')
  phone = await signedInClient('officer')
})
beforeEach(async () => {
  localStorage.removeItem('tq_admin_alerts')
  await backend.sql('delete from admin_alerts')
})

async function raise(details: string, phoneTime = new Date()): Promise<string> {
  const id = crypto.randomUUID()
  const metadata = { phone: '555' }
  const row = { id, type: 'EMERGENCY', details, officer_id: officer.id, metadata, timestamp: phoneTime.toISOString() }
  const { error } = await phone.from('admin_alerts').insert(row)
  if (error) throw error
  return id
}
const INSERT = 'insert into admin_alerts (type, details, officer_id, organization_id, "timestamp")'
const readDetails = () => readStoredAlerts().map(({ details }) => details)
const readStatus = (id: string) => readStoredAlerts().find((alert) => alert.id === id)?.status

/** What the live connection or the timer ask for, and how many alerts came back. */
function countRows() {
  const counts: Promise<number>[] = []
  const { fetch } = globalThis
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (...request) => {
    const answer = await fetch(...request)
    if (String(request[0]).includes('/read_alerts'))
      counts.push(
        answer
          .clone()
          .json()
          .then((rows) => rows.length),
      )
    return answer
  })
  return () => Promise.all(counts)
}

it('takes in alerts as they are raised, open calls of any age, the severe incidents of a day, and others of the last hour', async () => {
  await backend.sql(
    `insert into admin_alerts (type, details, officer_id, organization_id, "timestamp", metadata) values
      ('EMERGENCY', 'Open', $1, $2, now() - interval '3 days', '{}'),
      ('FIRE', 'Smoke', $1, $2, now() - interval '9 hours', '{"incidentId": "1"}'),
      ('GPS_OVERRIDE', 'Old', $1, $2, now() - interval '2 hours', '{}')`,
    [officer.id, officer.organizationId],
  )
  const hear = vi.fn()
  window.addEventListener('tq_alert_update', hear)
  const stop = receiveAdminAlerts(officer.organizationId)
  await vi.waitFor(() => expect(readDetails()).toEqual(['Smoke', 'Open']), 5000)
  await raise('Now')
  await vi.waitFor(() => expect(readDetails()).toEqual(['Now', 'Smoke', 'Open']), 5000)
  expect(readStoredAlerts()[0]).toMatchObject({ officer_id: officer.id, metadata: { phone: '555' }, read: false })
  expect(hear).toHaveBeenCalledTimes(2)
  stop()
  window.removeEventListener('tq_alert_update', hear)
})

it('is answered for all: for those who watch, and for those who were away', async () => {
  const [watched, missed] = [await raise('Watched'), await raise('Missed')]
  let stop = receiveAdminAlerts(officer.organizationId)
  await vi.waitFor(() => expect(readStoredAlerts()).toHaveLength(2), 5000)
  const colleague = await signedInClient('admin')
  await colleague.rpc('answer_alert', { p_alert_id: watched }).throwOnError()
  await vi.waitFor(() => expect(readStatus(watched)).toBe('acknowledged'), 5000)
  expect(readStoredAlerts().find(({ id }) => id === watched)?.answer?.name).toBe('Dana Whitfield')

  stop()
  await colleague.rpc('answer_alert', { p_alert_id: missed }).throwOnError()
  stop = receiveAdminAlerts(officer.organizationId)
  await vi.waitFor(() => expect(readStatus(missed)).toBe('acknowledged'), 5000)
  stop()
})

it('of an incident is seen for all once a colleague has reviewed it', async () => {
  const { id } = await readRow<{ id: string }>(
    "insert into log_entries (user_id, type, content, audience, metadata) values ($1, 'INCIDENT', 'Fence cut', 'both', '{}') returning id",
    [officer.id],
  )
  // The officer's last watch had ended before.
  await backend.sql('delete from admin_alerts')
  await backend.sql(
    `insert into admin_alerts (id, type, details, officer_id, organization_id, metadata)
     values ($1, 'SECURITY', 'Fence cut', $2, $3, '{"incidentId": "1"}')`,
    [id, officer.id, officer.organizationId],
  )
  const stop = receiveAdminAlerts(officer.organizationId)
  await vi.waitFor(() => expect(readStoredAlerts()).toMatchObject([{ read: false }]), 5000)
  await setIncidentReviewed(id, officer.id, 'Dana Whitfield', true)
  await vi.waitFor(() => expect(readStoredAlerts()).toMatchObject([{ read: true }]), 5000)
  // It was the wrong one.
  await setIncidentReviewed(id, officer.id, 'Dana Whitfield', false)
  await vi.waitFor(() => expect(readStoredAlerts()).toMatchObject([{ read: false }]), 5000)
  await setIncidentReviewed(id, officer.id, 'Dana Whitfield', true)
  await vi.waitFor(() => expect(readStoredAlerts()).toMatchObject([{ read: true }]), 5000)
  stop()
  await setIncidentReviewed(id, officer.id, 'Dana Whitfield', false)
  await backend.sql(`update admin_alerts set "timestamp" = now() - interval '3 hours' where id = $1`, [id])
  const stopAgain = receiveAdminAlerts(officer.organizationId)
  await vi.waitFor(() => expect(readStoredAlerts(), 'on a desk that slept').toMatchObject([{ read: false }]), 5000)
  stopAgain()
  await setIncidentReviewed(id, officer.id, 'Dana Whitfield', true)
  await backend.sql(
    "update admin_alerts set answered_at = now() - interval '2 hours', reopened_at = null where id = $1",
    [id],
  )
  const stopLast = receiveAdminAlerts(officer.organizationId)
  await vi.waitFor(() => expect(readStoredAlerts(), 'reviewed hours ago').toMatchObject([{ read: true }]), 5000)
  stopLast()
})

it('of a silent phone is known to a desk that was closed when somebody else settled it', async () => {
  await backend.sql('delete from admin_alerts')
  expect(await isSilenceTold(officer.id, 0)).toBe(false)
  await backend.sql(
    `insert into admin_alerts (type, details, officer_id, organization_id, answered_at)
     values ('GUARD_UNRESPONSIVE', 'Silent', $1, $2, now())`,
    [officer.id, officer.organizationId],
  )
  expect(await isSilenceTold(officer.id, Date.now() - 60_000)).toBe(true)
  expect(await isSilenceTold(officer.id, Date.now() + 60_000), 'a later silence').toBe(false)
})

it('stays open when the answer does not arrive', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const id = await raise('Help')
  const stop = receiveAdminAlerts(officer.organizationId)
  await vi.waitFor(() => expect(readStoredAlerts()).toHaveLength(1), 5000)
  interceptRequests(() => 'cut')
  await expect(answerAdminAlert(id)).rejects.toThrow()
  expect(readStatus(id)).toBeUndefined()
  interceptRequests(null)
  expect(await answerAdminAlert(id)).toMatchObject({ status: 'acknowledged', answer: { name: 'Dana Whitfield' } })
  stop()
})

it('stays answered when what was read before the answer comes after it', async () => {
  const id = await raise('Help')
  const stop = receiveAdminAlerts(officer.organizationId)
  await vi.waitFor(() => expect(readStoredAlerts()).toHaveLength(1), 5000)
  await answerAdminAlert(id)
  await backend.sql('update admin_alerts set answered_at = null, read = false where id = $1', [id])
  await raise('Later')
  await vi.waitFor(() => expect(readStoredAlerts()).toHaveLength(2), 5000)
  expect(readStatus(id)).toBe('acknowledged')
  stop()
})

it('catches up when the page is seen again, whatever the time of a phone, and leaves seen alerts seen', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const seen = await raise('Seen', new Date('2099-01-01'))
  const stop = receiveAdminAlerts(officer.organizationId)
  await vi.waitFor(() => expect(readDetails()).toEqual(['Seen']), 5000)
  changeStoredAlerts((alerts) => alerts.map((alert) => ({ ...alert, read: true })))

  interceptRequests(() => 'cut')
  document.dispatchEvent(new Event('visibilitychange'))
  interceptRequests(null)
  await backend.sql(`${INSERT} values ('FIRE', 'Missed', $1, $2, now())`, [officer.id, officer.organizationId])
  document.dispatchEvent(new Event('visibilitychange'))
  await vi.waitFor(() => expect(readDetails()).toEqual(['Missed', 'Seen']), 5000)
  expect(readStoredAlerts()[1]).toMatchObject({ id: seen, read: true })
  stop()
})

it('finds an alert of which no live message came, and reads no other again', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  await raise('Before')
  const stop = receiveAdminAlerts(officer.organizationId)
  await vi.waitFor(() => expect(readDetails()).toEqual(['Before']), 5000)
  const readCounts = countRows()
  await changeUnheard('admin_alerts', `${INSERT} values ('EMERGENCY', 'Lost', $1, $2, now())`, [
    officer.id,
    officer.organizationId,
  ])
  // The live connection brings a later one.
  await raise('After')
  await vi.waitFor(() => expect(readDetails()).toEqual(['After', 'Before']), 5000)
  vi.advanceTimersByTime(15_000)
  await vi.waitFor(() => expect(readDetails()).toEqual(['After', 'Lost', 'Before']), 5000)
  vi.advanceTimersByTime(15_000)
  await vi.waitFor(async () => expect(await readCounts()).toEqual([2, 0]), 5000)
  vi.useRealTimers()
  stop()
})

it.each<[AdminAlert['type'], AdminAlert['type'], number, AdminAlert['status']?]>([
  ['EMERGENCY', 'FIRE', 101],
  ['EMERGENCY', 'EMERGENCY', 21],
  ['GUARD_UNRESPONSIVE', 'GUARD_HEARD_AGAIN', 101],
  ['GUARD_UNRESPONSIVE', 'FIRE', 101],
  // Who has answered it is still to be read.
  ['EMERGENCY', 'MISSED_SCAN', 101, 'acknowledged'],
])('keeps a %s behind a flood of %s from somebody else', (type, other, count, status = 'active') => {
  const common = { details: 'x', officer_id: 'o', read: false, timestamp: 0 }
  const others = Array.from({ length: 120 }, (_, n) => ({ ...common, id: `${n}`, type: other }))
  const kept = changeStoredAlerts(() => [...others, { ...common, id: 'old', officer_id: 'p', type, status }])
  expect([kept.length, kept.at(-1)?.id]).toEqual([count, 'old'])
})

it('puts away a missed round that is none any more, at first and whenever the page is seen again', async () => {
  const missed = { id: crypto.randomUUID(), type: 'MISSED_SCAN' as const, details: 'Gate', officer_id: officer.id }
  const keep = () =>
    changeStoredAlerts(() => [
      { ...missed, organization_id: officer.organizationId, read: false, timestamp: Date.now() },
    ])
  const expectRead = () => vi.waitFor(() => expect(readStoredAlerts()).toMatchObject([{ id: missed.id, read: true }]))
  keep()
  const stop = receiveAdminAlerts(officer.organizationId)
  await expectRead()
  keep()
  document.dispatchEvent(new Event('visibilitychange'))
  await expectRead()
  stop()
})

it('shows a call for help although the browser has no room left', () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const call = { id: 'sos', type: 'EMERGENCY' as const, details: 'x', officer_id: 'o', read: false, timestamp: 0 }
  const setItem = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new Error('Quota exceeded')
  })
  changeStoredAlerts(() => [call])
  expect(readStoredAlerts()).toEqual([call])
  setItem.mockRestore()
  changeStoredAlerts((alerts) => alerts)
  expect(JSON.parse(localStorage.getItem('tq_admin_alerts') ?? '')).toEqual([call])
})
