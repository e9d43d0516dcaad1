import { beforeAll, expect, it } from 'vitest'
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

it.each([
  ['expired yesterday', -1, 'has EXPIRED (1 days ago)', { severity: 'critical', daysOverdue: 1 }],
  ['is valid for the last day', 0, 'expires in 0 days.', { severity: 'high', isExpired: false }],
  ['runs out in a week', 7, 'expires in 7 days.', { severity: 'high', daysUntilExpiry: 7 }],
  ['runs out in eight days', 8, 'expires in 8 days.', { severity: 'medium', isExpired: false }],
  ['runs out in 31 days', 31, null, null],
  ['never runs out', null, null, null],
])('warns once a day of a card that %s', async (_, days, text, metadata) => {
  localStorage.removeItem('tq_admin_alerts')
  await backend.sql('delete from admin_alerts')
  await backend.sql('update guard_cards set expiration = null')
  await backend.sql(
    "update guard_cards set expiration = $1 where user_id = (select id from profiles where email = 'officer@demo.test')",
    [days === null ? null : new Date(toExpiry(days)).toISOString()],
  )
  const counts = { expired: text?.includes('EXPIRED') ? 1 : 0, expiring: text?.includes('expires') ? 1 : 0 }
  expect(await checkGuardCardExpirations(organizationId)).toEqual(counts)
  const alerts = await backend.sql('select details, metadata from admin_alerts')
  expect(alerts).toEqual(
    text ? [{ details: expect.stringContaining(text), metadata: expect.objectContaining(metadata) }] : [],
  )
  expect(await checkGuardCardExpirations(organizationId)).toEqual({ expired: 0, expiring: 0 })
})

it('warns once a day in a large agency too, and of nobody who was removed', async () => {
  localStorage.removeItem('tq_admin_alerts')
  await backend.sql('update guard_cards set expiration = null')
  await backend.sql(
    "insert into auth.users (id, email) select gen_random_uuid(), n || '@large.test' from generate_series(1, 121) n",
  )
  await backend.sql(
    "update profiles set organization_id = $1, is_active = email <> '1@large.test' where email like '%@large.test'",
    [organizationId],
  )
  await backend.sql(
    "insert into guard_cards (user_id, expiration) select id, now() + interval '1 day' from profiles where email like '%@large.test'",
  )
  expect(await checkGuardCardExpirations(organizationId)).toEqual({ expired: 0, expiring: 120 })
  expect(await checkGuardCardExpirations(organizationId)).toEqual({ expired: 0, expiring: 0 })
})

it('counts cards without raising anything', () => {
  const cards = [-1, 0, 30, 31].map((days) => ({ guardCard: { expiration: toExpiry(days) } }))
  expect(countCredentialExpirations([...cards, {}, { guardCard: { expiration: 0 } }])).toEqual({
    expired: 1,
    expiring: 2,
  })
})
