import { expect, it, vi } from 'vitest'
import { backend, interceptRequests, signIn } from '../../testing/backend'
import { findPerson } from '../../testing/rows'
import { notifyAdministratorsSurely } from './notifyAdministrators'

vi.mock('../../utils/wait', () => ({ wait: vi.fn(async () => {}) }))

it('tells of a missed checkpoint once, after the dead spot', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const { id } = await findPerson('officer')
  await signIn('officer')
  let tries = 0
  interceptRequests(({ url }) => (url.pathname.endsWith('/admin_alerts') && tries++ < 5 ? 'cut-after' : undefined))
  await notifyAdministratorsSurely('MISSED_SCAN', 'Ann missed the gate', id)
  expect(tries).toBe(6)
  expect(await backend.sql("select id from admin_alerts where details = 'Ann missed the gate'")).toHaveLength(1)
})
