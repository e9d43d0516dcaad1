import { beforeAll, beforeEach, expect, it } from 'vitest'
import { backend, signIn } from '../testing/backend'
import { findPerson } from '../testing/rows'
import { checkGuardCardExpirations, countCredentialExpirations } from './credentialAlertService'

/** Midnight UTC of the day that is so many days from today on this clock. */
function toExpiry(days: number): number {
  const today = new Date()
  return Date.UTC(today.getFullYear(), today.getMonth(), today.getDate() + days)
}

let organizationId: string

beforeAll(async () => {
  ;({ organizationId } = await findPerson('admin'))
  await signIn('admin')
})

beforeEach(async () => {
  await backend.sql('delete from admin_alerts')
  await backend.sql('update guard_cards set expiration = null')
})

const setExpiry = (email: string, days: number) =>
  backend.sql('update guard_cards set expiration = $1 where user_id = (select id from profiles where email = $2)', [
    new Date(toExpiry(days)).toISOString(),
    email,
  ])

it.each([
  ['expired yesterday', -1, 'has EXPIRED (1 days ago)', { severity: 'critical', daysOverdue: 1 }],
  ['is valid for the last day', 0, 'expires in 0 days.', { severity: 'high', isExpired: false }],
  ['runs out in a week', 7, 'expires in 7 days.', { severity: 'high', daysUntilExpiry: 7 }],
  ['runs out in eight days', 8, 'expires in 8 days.', { severity: 'medium', isExpired: false }],
  ['runs out in 31 days', 31, null, null],
])('warns of a card that %s', async (_, days, text, metadata) => {
  await setExpiry('officer@demo.test', days)
  const counts = { expired: text?.includes('EXPIRED') ? 1 : 0, expiring: text?.includes('expires') ? 1 : 0 }
  expect(await checkGuardCardExpirations(organizationId)).toMatchObject(counts)
  const alerts = await backend.sql('select details, metadata from admin_alerts')
  expect(alerts).toEqual(
    text ? [{ details: expect.stringContaining(text), metadata: expect.objectContaining(metadata) }] : [],
  )
})

it('raises one alert a day with the number and the most urgent card, and tells each administrator the same', async () => {
  await setExpiry('officer@demo.test', 5)
  await setExpiry('elena.torres@demo.test', -3)
  const counts = { expired: 1, expiring: 1, mostUrgent: expect.stringContaining('Elena Torres'), isUrgent: true }
  for (const check of [1, 2]) expect([check, await checkGuardCardExpirations(organizationId)]).toEqual([check, counts])
  expect(await backend.sql('select details from admin_alerts')).toEqual([
    { details: expect.stringMatching(/^2 guard cards .* Elena Torres's guard card has EXPIRED \(3 days ago\)/) },
  ])
})

it('names who loses a card next, also while somebody on leave has none', async () => {
  await setExpiry('officer@demo.test', 3)
  await setExpiry('elena.torres@demo.test', -120)
  const { mostUrgent } = await checkGuardCardExpirations(organizationId)
  expect(mostUrgent).toMatch(/^Elena Torres's .* Also: [^;]+ \(expires in 3 days\)\.$/)
})

it('tells of certificates that run out, but not of renewed ones', async () => {
  await backend.sql('delete from certifications')
  const add = (title: string, days: number) =>
    backend.sql(
      "insert into certifications (user_id, title, expiration) select id, $1, $2 from profiles where email = 'officer@demo.test'",
      [title, new Date(toExpiry(days)).toISOString()],
    )
  await add('Firearm Permit', 5)
  await add('First Aid', -3)
  await add('First aid', 700)
  await add('Dog Handling', -400)
  const certificates = expect.stringMatching(/^Certificates: [^;]+, Firearm Permit \(expires in 5 days\)\.$/)
  expect(await checkGuardCardExpirations(organizationId)).toEqual({
    expired: 0,
    expiring: 0,
    certificates,
    isUrgent: true,
  })
  expect(await backend.sql('select details from admin_alerts')).toEqual([{ details: certificates }])
})

it('counts cards without raising anything', () => {
  const cards = [-1, 0, 30, 31].map((days) => ({ guardCard: { expiration: toExpiry(days) } }))
  expect(countCredentialExpirations([...cards, {}, { guardCard: { expiration: 0 } }])).toEqual({
    expired: 1,
    expiring: 2,
  })
})
