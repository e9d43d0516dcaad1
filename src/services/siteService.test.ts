import { beforeAll, describe, expect, it, vi } from 'vitest'
import { backend, holdAnswers, interceptRequests, signIn, trackRequests } from '../testing/backend'
import { findPerson, readRow } from '../testing/rows'
import { type Checkpoint, CheckpointType, type Site } from '../types/site'
import {
  fetchSiteList,
  fetchSites,
  findChangedSites,
  invalidateSitesCache,
  updateCheckpointLastScanned,
} from './siteService'
import { createProvisionalSiteId, deleteSite, saveSite, updateSiteLocation } from './sites/siteEditing'

vi.mock('../utils/wait', () => ({ wait: async () => {} }))

const GATE_ID = 'A1B2C3D4-0000-4000-8000-00000000000A'
let adminId: string
let organizationId: string

beforeAll(async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  ;({ id: adminId, organizationId } = await findPerson('admin'))
  await signIn('admin')
})

function newSite(values: Partial<Site> = {}): Site {
  return {
    id: 'S-4711',
    name: 'Mill',
    clientName: 'Grain Co',
    address: '1 River Road',
    location: { lat: 52.5, lng: 13.4, timestamp: 1_750_000_000_000 },
    checkpoints: [],
    contactName: '',
    contactPhone: '',
    instructions: 'Close the gate',
    patrolScanRequired: true,
    isIndoorSite: true,
    timezone: 'Europe/Berlin',
    geofenceRadius: 50,
    organizationId,
    ...values,
  }
}

const newCheckpoints = (count: number): Checkpoint[] =>
  Array.from({ length: count }, (_, i) => ({ id: crypto.randomUUID(), name: `Door ${i}` }))

function breakCheckpoints(method: string, answer: () => Response | 'cut'): void {
  interceptRequests((request) =>
    request.method === method && request.url.pathname === '/rest/v1/checkpoints' ? answer() : undefined,
  )
}

async function readSite(siteId: string): Promise<Site | undefined> {
  return (await fetchSites(organizationId)).find((site) => site.id === siteId)
}

it('lists sites with the number of their checkpoints, and finds those that changed since, if only by a checkpoint', async () => {
  const change = await saveSite(newSite({ id: createProvisionalSiteId(), checkpoints: newCheckpoints(1) }))
  const doomed = await saveSite(newSite({ id: createProvisionalSiteId() }))
  invalidateSitesCache(organizationId)
  const known = await fetchSiteList(organizationId)
  expect(known.find(({ id }) => id === change.id)?.checkpoints).toEqual({ length: 1 })
  await updateCheckpointLastScanned(String(change.checkpoints[0]?.id))
  expect(await findChangedSites(organizationId, known)).toEqual([])
  await backend.sql("update checkpoints set instructions = 'Knock twice' where site_id = $1", [change.id])
  await backend.sql('delete from sites where id = $1', [doomed.id])
  const added = await saveSite(newSite({ id: createProvisionalSiteId() }))
  expect(new Set(await findChangedSites(organizationId, known))).toEqual(new Set([change.id, doomed.id, added.id]))
})

describe('saveSite', () => {
  it('keeps a site whole while two people edit it and officers scan', async () => {
    const created = await saveSite(
      newSite({
        checkpoints: [
          { id: GATE_ID, name: 'Gate', type: CheckpointType.GPS, location: { lat: 52.5, lng: 13.4, timestamp: 0 } },
          { id: 'CP-1', name: 'Cellar', requiredCadenceMin: 30 },
          { id: 'CP-2', name: 'Attic', nfcTagUid: '04:A2' },
        ],
      }),
      adminId,
    )
    expect(created.checkpoints.map(({ name }) => name)).toEqual(['Attic', 'Cellar', 'Gate'])
    expect(created.checkpoints[1]?.location).toBeUndefined()
    expect(created.checkpoints[2]).toMatchObject({ id: GATE_ID.toLowerCase(), gpsVerificationEnabled: true })

    // The officer scans while both administrators have the form open.
    await signIn('officer')
    expect((await readSite(created.id))?.checkpoints[2]?.lastScanned).toBeUndefined()
    await updateCheckpointLastScanned(GATE_ID)
    expect((await readSite(created.id))?.checkpoints[2]?.lastScanned).toBeDefined()

    await backend.sql("update profiles set role = 'ADMIN' where email = 'officer@demo.test'")
    const [attic, cellar, gate] = created.checkpoints as [Checkpoint, Checkpoint, Checkpoint]
    const roof = { id: crypto.randomUUID(), name: 'Roof' }
    const place = { address: '2 River Road', location: { lat: 52.6, lng: 13.5, timestamp: 1_760_000_000_000 } }
    await saveSite({ ...created, ...place, checkpoints: [attic, { ...gate, name: 'Main gate' }, roof] }, '', created)

    await signIn('admin')
    const door = { id: crypto.randomUUID(), name: 'Door' }
    const saved = await saveSite(
      { ...created, name: 'Old Mill', checkpoints: [attic, cellar, { ...gate, requiredCadenceMin: 45 }, door] },
      adminId,
      created,
    )
    const stored = await readSite(created.id)
    // The checkpoints came after the site, and changed it once more.
    const updatedAt = expect.any(String)
    expect(stored).toEqual({ ...saved, updatedAt })
    expect(stored).toMatchObject({ name: 'Old Mill', ...place, timezone: 'Europe/Berlin' })
    expect(stored?.checkpoints.map(({ name }) => name)).toEqual(['Attic', 'Door', 'Main gate', 'Roof'])
    expect(stored?.checkpoints[2]).toMatchObject({ id: gate.id, requiredCadenceMin: 45 })
    expect(stored?.checkpoints[2]?.lastScanned).toBeGreaterThan(Date.now() - 60_000)
    await backend.sql("update profiles set role = 'GUARD' where email = 'officer@demo.test'")

    const trail = await backend.sql(
      'select action, changes from audit_logs where resource_id = $1 order by created_at',
      [created.id],
    )
    expect(trail).toEqual([
      {
        action: 'site_created',
        changes: { name: { old: null, new: 'Mill' }, address: { old: null, new: '1 River Road' } },
      },
      {
        action: 'site_updated',
        changes: { name: { old: 'Mill', new: 'Old Mill' }, checkpoints: expect.anything() },
      },
    ])
  })

  it('sends the same few requests whatever the number of checkpoints and sites', async () => {
    const { id } = await saveSite(newSite())
    const save = (count: number) => () => saveSite(newSite({ id, checkpoints: newCheckpoints(count) }), adminId)
    const requests = await trackRequests(save(1))
    expect(requests.sort()).toEqual([
      'GET /rest/v1/checkpoints',
      'GET /rest/v1/sites',
      'PATCH /rest/v1/sites',
      'POST /rest/v1/checkpoints',
      'POST /rest/v1/rpc/log_audit_event',
    ])
    expect(await trackRequests(save(60))).toHaveLength(requests.length + 1)

    await backend.sql(
      "insert into sites (organization_id, name) select $1, 'Site ' || n from generate_series(1, 150) n",
      [organizationId],
    )
    expect(await trackRequests(() => Promise.all([fetchSites(organizationId), fetchSites(organizationId)]))).toEqual([
      'GET /rest/v1/sites',
      'GET /rest/v1/checkpoints',
    ])
    expect(await trackRequests(() => fetchSites(organizationId))).toEqual([])
  })

  it('makes one site of a new one whose first save broke off', async () => {
    const site = newSite({ id: createProvisionalSiteId(), name: 'Twice', checkpoints: newCheckpoints(2) })
    breakCheckpoints('POST', () => Response.json({ message: 'Out of memory' }, { status: 500 }))
    await expect(saveSite(site)).rejects.toThrow('Site was saved but checkpoints could not be updated')
    interceptRequests(null)
    const saved = await saveSite(site)
    const twins = (await fetchSites(organizationId)).filter(({ name }) => name === 'Twice')
    expect(twins).toEqual([{ ...saved, updatedAt: expect.any(String) }])

    await saveSite({ ...saved, checkpoints: [] }, adminId, saved)
    expect((await readSite(saved.id))?.checkpoints).toEqual([])
  })

  it('returns usable checkpoints when they cannot be read back', async () => {
    breakCheckpoints('GET', () => Response.json({ message: 'Out of memory' }, { status: 500 }))
    const site = await saveSite(newSite({ checkpoints: [{ id: 'CP-1', name: 'Gate' }] }))
    interceptRequests(null)
    await saveSite(site)
    expect((await readSite(site.id))?.checkpoints).toMatchObject([{ id: site.checkpoints[0]?.id, name: 'Gate' }])
  })

  it.each([
    [{ geofenceRadius: 49.9 }, 'Geofence radius must be between 50 and 5000 meters'],
    [{ geofenceRadius: 5001 }, 'Geofence radius must be between 50 and 5000 meters'],
    [{ geofenceRadius: Number.NaN }, 'Geofence radius must be a valid number'],
    [{ name: ' ' }, 'Site name is required'],
    [{ contactPhone: 'call me' }, 'Contact phone is not a valid phone number'],
  ])('refuses %o', async (values, message) => {
    await expect(saveSite(newSite(values))).rejects.toThrow(message)
  })

  it('does without the indoor flag in a database that lacks it', async () => {
    await backend.sql('alter table sites rename column is_indoor_site to put_aside')
    try {
      const site = await saveSite(newSite())
      expect(site).toMatchObject({ isIndoorSite: true, timezone: 'Europe/Berlin' })
      expect(await readSite(site.id)).toMatchObject({ isIndoorSite: false, name: 'Mill' })
    } finally {
      await backend.sql('alter table sites rename column put_aside to is_indoor_site')
    }
  })

  it('says what was saved when the connection breaks in between', async () => {
    breakCheckpoints('POST', () => 'cut')
    await fetchSites(organizationId)
    await expect(saveSite(newSite({ name: 'Half saved', checkpoints: newCheckpoints(1) }))).rejects.toThrow(
      /^Site was saved but checkpoints could not be updated\. Please edit the site again to re-add checkpoints\. \(.*Failed to fetch/,
    )
    expect((await fetchSites(organizationId)).map(({ name }) => name)).toContain('Half saved')
  })

  it.each(['twice', 'cut-after'] as const)('makes one site when every other insert is %s', async (fault) => {
    let inserts = 0
    interceptRequests(({ method }) => (method === 'POST' && inserts++ % 2 === 0 ? fault : undefined))
    await saveSite(newSite({ name: fault, checkpoints: newCheckpoints(1) }))
    const twins = (await fetchSites(organizationId)).filter(({ name }) => name === fault)
    expect(twins.map(({ checkpoints }) => checkpoints.length)).toEqual([1])
  })

  it.each([0, 1])('keeps a checkpoint that is added while a slow save brings %d others', async (count) => {
    const name = `Slow ${count}`
    const release = holdAnswers('/rest/v1/sites')
    const save = saveSite(newSite({ name, checkpoints: newCheckpoints(count) }))
    const { id } = await vi.waitFor(() => readRow<{ id: string }>('select id from sites where name = $1', [name]))
    await backend.sql("insert into checkpoints (site_id, name) values ($1, 'Late')", [id])
    release()
    await save
    expect((await readSite(id))?.checkpoints).toHaveLength(count + 1)
  })

  it('does not report a change that the database refused', async () => {
    const { id } = await saveSite(newSite())
    await signIn('officer')
    await expect(saveSite(newSite({ id }))).rejects.toThrow('Nothing was changed')
    await expect(deleteSite(id)).rejects.toThrow('Nothing was changed')
    await signIn('admin')
    await deleteSite(id, adminId)
    await expect(deleteSite(id)).rejects.toThrow('Nothing was changed')
  })
})

it('deletes a site with its checkpoints, and leaves its name to its shifts', async () => {
  const { id } = await saveSite(newSite({ name: 'Closed', checkpoints: newCheckpoints(1) }))
  const [shift] = await backend.sql(
    'insert into shifts (organization_id, user_id, site_id, start_time) values ($1, $2, $3, now()) returning id',
    [organizationId, adminId, id],
  )
  await deleteSite(id, adminId)
  expect(await backend.sql('select id from checkpoints where site_id = $1', [id])).toEqual([])
  expect(await readRow('select site_id, site_name from shifts where id = $1', [shift?.id])).toEqual({
    site_id: null,
    site_name: 'Closed',
  })
})

it('shows nobody the sites that were read for somebody else', async () => {
  await backend.sql(
    "insert into sites (organization_id, name) select organization_id, 'Foreign' from profiles where email = 'admin@other.test'",
  )
  const listNames = async () => (await fetchSites()).map(({ name }) => name)
  await signIn('otherAdmin')
  expect(await listNames()).toContain('Foreign')
  await signIn('admin')
  expect(await listNames()).not.toContain('Foreign')
})

it('tells a missing table by its code', async () => {
  await backend.sql('alter table checkpoints rename to put_aside')
  try {
    invalidateSitesCache(organizationId)
    await expect(fetchSites(organizationId)).rejects.toMatchObject({
      code: expect.stringMatching(/^(42P01|PGRST205)$/),
    })
    await expect(saveSite(newSite({ checkpoints: newCheckpoints(1) }))).rejects.toThrow(
      'The database configuration is broken',
    )
  } finally {
    await backend.sql('alter table put_aside rename to checkpoints')
  }
})

it('moves a site to a GPS fix', async () => {
  const { id } = await saveSite(newSite())
  await updateSiteLocation(id, { lat: 40.1, lng: -3.7 }, adminId)
  expect((await readSite(id))?.location).toMatchObject({ lat: 40.1, lng: -3.7 })
  const { changes } = await vi.waitFor(() =>
    readRow("select changes from audit_logs where action = 'site_location_updated'"),
  )
  expect(changes).toEqual({ location: { old: '52.500000, 13.400000', new: '40.100000, -3.700000' } })
  await expect(updateSiteLocation(crypto.randomUUID(), { lat: 0, lng: 0 })).rejects.toThrow('Site not found')
})
