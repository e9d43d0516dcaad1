/*
 * Runs the guard queries against a test backend whose guards and log_entries tables are emptied
 * first, so that a single officer is on duty. The tests share that row and the signed-in user. The
 * last one signs in as somebody else, so a test added after it would no longer run as admin.
 */
import { beforeAll, expect, it } from 'vitest'
import { backend, signIn, trackRequests } from '../testing/backend'
import { findPerson } from '../testing/rows'
import { fetchActiveGuards, fetchGuardsWithStats, invalidateActiveGuardsCache } from './activeGuardService'

let organizationId: string
let officerId: string

beforeAll(async () => {
  await signIn('admin')
  ;({ id: officerId, organizationId } = await findPerson('officer'))
  await backend.sql('delete from guards')
  await backend.sql('delete from log_entries')
  // Latitude 0 beside longitude 5 must come back as no position at all.
  await backend.sql(
    `insert into guards (user_id, status, site_name, current_location_lat, current_location_lng)
     values ($1, 'INCIDENT', 'Mill', 0, 5)`,
    [officerId],
  )
})

it('lists the officers on duty, asking at most once in ten seconds', async () => {
  const requests = await trackRequests(async () => {
    const [officer, ...others] = await fetchActiveGuards(organizationId)
    expect(officer).toMatchObject({ id: officerId, status: 'INCIDENT', assignedRoute: 'Mill' })
    expect(officer?.name).not.toBe('Unknown Guard')
    expect(officer?.currentLocation).toBeUndefined()
    expect(others).toEqual([])
    await fetchActiveGuards(organizationId)
    // An empty id returns before the cache or the backend is asked, so it adds nothing to the one
    // request counted below.
    expect(await fetchActiveGuards('')).toEqual([])
  })
  expect(requests).toHaveLength(1)
  invalidateActiveGuardsCache(organizationId)
  expect(await trackRequests(() => fetchActiveGuards(organizationId))).toHaveLength(1)
})

it('counts the scans since midnight', async () => {
  // One scan lies a second before local midnight and one a second after it, so exactly one may be
  // counted.
  const midnight = new Date().setHours(0, 0, 0, 0)
  for (const time of [midnight - 1000, midnight + 1000]) {
    await backend.sql(
      `insert into log_entries (user_id, type, content, audience, timestamp) values ($1, 'SCAN', 'x', 'admin', $2)`,
      [officerId, new Date(time).toISOString()],
    )
  }
  expect(await fetchGuardsWithStats(organizationId)).toMatchObject([{ id: officerId, scansToday: 1 }])
})

it('shows nobody the officers that were read for somebody else', async () => {
  expect(await fetchActiveGuards(organizationId)).toHaveLength(1)
  // The line above left a list cached under this same organisation id, and it must not be served
  // to the next user.
  await signIn('otherAdmin')
  expect(await fetchActiveGuards(organizationId)).toEqual([])
})
