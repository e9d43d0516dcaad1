/*
 * Checks that alerts raised on another device reach the list stored on this one, through live
 * messages, through catching up, and without duplicates or lost answers. The officer's client
 * plays the phone that raises alerts, while the admin's session receives them. Each test stops its
 * receiver at the end, since one left running would write into the next test's list. The last test
 * checks only how the stored list is shortened.
 */
import { beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { backend, interceptRequests, signedInClient, signIn } from '../testing/backend'
import { changeUnheard, findPerson } from '../testing/rows'
import { receiveAdminAlerts } from './adminAlertInbox'
import { changeStoredAlerts, readStoredAlerts } from './adminAlertList'

let officer: { id: string; organizationId: string }
let phone: Awaited<ReturnType<typeof signedInClient>>

beforeAll(async () => {
  await signIn('admin')
  officer = await findPerson('officer')
  phone = await signedInClient('officer')
})
beforeEach(async () => {
  // The receiver merges into whatever list is stored, so both the list and the table have to start
  // empty.
  localStorage.removeItem('tq_admin_alerts')
  await backend.sql('delete from admin_alerts')
})

/**
 * Inserts through the officer's own session and not by plain SQL, as a phone would. The time is
 * the phone's and can be set wrong on purpose.
 */
async function raise(details: string, phoneTime = new Date()): Promise<string> {
  const id = crypto.randomUUID()
  const metadata = { phone: '555' }
  const row = { id, type: 'EMERGENCY', details, officer_id: officer.id, metadata, timestamp: phoneTime.toISOString() }
  const { error } = await phone.from('admin_alerts').insert(row)
  if (error) throw error
  return id
}
const readDetails = () => readStoredAlerts().map(({ details }) => details)

it('takes in alerts as they are raised, and those of the last hour, each once', async () => {
  // Raised before the receiver starts, so no live message can bring it: it has to come from the
  // catch-up, which reaches back an hour.
  await raise('Before')
  const hear = vi.fn()
  window.addEventListener('tq_alert_update', hear)
  const stop = receiveAdminAlerts(officer.organizationId)
  await vi.waitFor(() => expect(readDetails()).toEqual(['Before']), 5000)
  await raise('Now')
  await vi.waitFor(() => expect(readDetails()).toEqual(['Now', 'Before']), 5000)
  expect(readStoredAlerts()[0]).toMatchObject({ officer_id: officer.id, metadata: { phone: '555' }, read: false })
  // One event for each new alert. A catch-up that finds only known alerts must not announce
  // anything.
  expect(hear).toHaveBeenCalledTimes(2)
  stop()
  window.removeEventListener('tq_alert_update', hear)
})

it('catches up when the page is seen again, whatever the time of a phone, and leaves answered alerts answered', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // The phone's clock is far ahead. An alert raised later with an ordinary time must still arrive.
  const answered = await raise('Answered', new Date('2099-01-01'))
  const stop = receiveAdminAlerts(officer.organizationId)
  await vi.waitFor(() => expect(readDetails()).toEqual(['Answered']), 5000)
  // The answer is given only in the local list. The stored row knows nothing of it, so reading
  // that row again must not make the alert unread.
  changeStoredAlerts((alerts) => alerts.map((alert) => ({ ...alert, read: true, status: 'acknowledged' as const })))

  // The page is seen once while requests are being cut. That must not keep the next visibility
  // change from catching up.
  interceptRequests(() => 'cut')
  document.dispatchEvent(new Event('visibilitychange'))
  interceptRequests(null)
  await backend.sql(
    `insert into admin_alerts (type, details, officer_id, organization_id) values ('FIRE', 'Missed', $1, $2)`,
    [officer.id, officer.organizationId],
  )
  document.dispatchEvent(new Event('visibilitychange'))
  await vi.waitFor(() => expect(readDetails()).toEqual(['Missed', 'Answered']), 5000)
  expect(readStoredAlerts()[1]).toMatchObject({ id: answered, read: true, status: 'acknowledged' })
  stop()
})

it('finds an alert of which no live message came', async () => {
  const hear = vi.spyOn(window, 'dispatchEvent')
  // Only the interval is faked, so requests and other timers run as usual. This has to come before
  // the receiver starts, or its interval would be a real one.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  await raise('Before')
  const stop = receiveAdminAlerts(officer.organizationId)
  await vi.waitFor(() => expect(readDetails()).toEqual(['Before']), 5000)
  await changeUnheard(
    'admin_alerts',
    `insert into admin_alerts (type, details, officer_id, organization_id) values ('EMERGENCY', 'Lost', $1, $2)`,
    [officer.id, officer.organizationId],
  )
  // Exactly the receiver's catch-up interval, so the timer fires once.
  vi.advanceTimersByTime(15_000)
  await vi.waitFor(() => expect(readDetails()).toEqual(['Lost', 'Before']), 5000)
  expect(hear).toHaveBeenCalledTimes(2)
  vi.useRealTimers()
  stop()
})

it('keeps an unanswered call for help behind a hundred other alerts', () => {
  const common = { details: 'x', officer_id: 'o', read: false, timestamp: 0 }
  // More than the hundred that are kept, with the call for help behind them all, where a plain cut
  // would drop it.
  const others = Array.from({ length: 120 }, (_, n) => ({ ...common, id: `${n}`, type: 'FIRE' as const }))
  const kept = changeStoredAlerts(() => [...others, { ...common, id: 'sos', type: 'EMERGENCY' }])
  // A hundred of the 120 others remain, and the unanswered emergency is kept on top of them, still
  // in last place.
  expect([kept.length, kept.at(-1)?.id]).toEqual([101, 'sos'])
})
