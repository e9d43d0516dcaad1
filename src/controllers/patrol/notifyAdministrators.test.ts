import { expect, it, vi } from 'vitest'
import { backend, interceptRequests, signIn } from '../../testing/backend'
import { findPerson } from '../../testing/rows'
import { alertOffSite } from './alertOffSite'
import { notifyAdministratorsSurely } from './notifyAdministrators'

vi.mock('../../utils/wait', () => ({ wait: vi.fn(async () => {}) }))

it.each(['a missed checkpoint', 'work away from the site'])(
  'tells of %s once, after the dead spot',
  async (subject) => {
    vi.spyOn(console, 'warn').mockImplementation(() => {})
    vi.spyOn(console, 'error').mockImplementation(() => {})
    await backend.sql('delete from admin_alerts')
    const { id, organizationId } = await findPerson('officer')
    await signIn('officer')
    let tries = 0
    interceptRequests(({ url }) => (url.pathname.endsWith('/admin_alerts') && tries++ < 5 ? 'cut-after' : undefined))
    if (subject === 'a missed checkpoint') void notifyAdministratorsSurely('MISSED_SCAN', 'Ann missed the gate', id)
    else {
      const work = { user: { id, organizationId, name: 'Ann' }, site: { name: 'Mill', location: { lat: 1, lng: 1 } } }
      const patrol = { userId: id, siteId: 's', shiftId: null }
      alertOffSite('INCIDENT', work as never, patrol as never, { lat: 2, lng: 2, accuracy: 5, timestamp: 0 }, {})
    }
    await vi.waitFor(() => expect(tries).toBe(6), 10_000)
    await vi.waitFor(async () => expect(await backend.sql('select id from admin_alerts')).toHaveLength(1))
  },
)
