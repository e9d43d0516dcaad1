import { beforeAll, expect, it } from 'vitest'
import { backend, signIn } from '../testing/backend'
import { findPerson } from '../testing/rows'
import { checkGuardCardExpirations, countCredentialExpirations } from './credentialAlertService'

const HOUR_MS = 3_600_000

let organizationId: string

beforeAll(async () => {
  ;({ organizationId } = await findPerson('admin'))
  await signIn('admin')
})

it.each([
  ['expired an hour ago', '-1 hour', 'has EXPIRED (1 days ago)', { severity: 'critical', daysOverdue: 1 }],
  ['runs out in a week', '167 hours', 'expires in 7 days.', { severity: 'high', daysUntilExpiry: 7 }],
  ['runs out in eight days', '191 hours', 'expires in 8 days.', { severity: 'medium', isExpired: false }],
  ['runs out in 31 days', '31 days', null, null],
  ['never runs out', null, null, null],
])('warns once a day of a card that %s', async (_, term, text, metadata) => {
  localStorage.removeItem('tq_admin_alerts')
  await backend.sql('delete from admin_alerts')
  await backend.sql('update guard_cards set expiration = null')
  await backend.sql(
    "update guard_cards set expiration = now() + $1::interval where user_id = (select id from profiles where email = 'officer@demo.test')",
    [term],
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
  const cards = [-HOUR_MS, HOUR_MS, 29 * 24 * HOUR_MS, 31 * 24 * HOUR_MS].map((offset) => ({
    guardCard: { expiration: Date.now() + offset },
  }))
  expect(countCredentialExpirations([...cards, {}, { guardCard: { expiration: 0 } }])).toEqual({
    expired: 1,
    expiring: 2,
  })
})
