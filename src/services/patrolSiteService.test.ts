import { expect, it } from 'vitest'
import { backend, interceptRequests, signIn } from '../testing/backend'
import { readRow } from '../testing/rows'
import { keepPatrolSite, readPatrolSite } from './patrolSiteService'

it('knows the checkpoints of a site lately worked at also without a network, but no site that is deleted', async () => {
  const { id: userId } = await signIn('officer')
  const { id } = await readRow<{ id: string }>("select id from sites where name = 'Lakeside Tower'")
  const site = await readPatrolSite(userId, id)
  expect(site.checkpoints.length).toBeGreaterThan(0)

  interceptRequests(() => 'cut')
  await expect(readPatrolSite(userId, id)).rejects.toThrow('Failed to fetch')
  keepPatrolSite(userId, site)
  expect(await readPatrolSite(userId, id)).toEqual(site)
  interceptRequests(null)
  await backend.sql('delete from sites where id = $1', [id])
  await expect(readPatrolSite(userId, id)).rejects.toThrow('The site has been deleted.')
})
