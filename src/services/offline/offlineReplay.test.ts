import { afterEach, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import { backend, interceptRequests, signIn } from '../../testing/backend'
import { openPage } from '../../testing/offlinePage'
import { findPerson, readRow } from '../../testing/rows'
import type { LogEntry } from '../../types/log'
import type { OfflineService } from '../offlineService'

const MINUTE = 60_000

let page: OfflineService
let officer: { id: string; organizationId: string }
let checkpoint: { id: string; site_id: string; name: string }
/** Before now, and after the checkpoint's last scan. */
let happenedAt: number

beforeAll(async () => {
  officer = await findPerson('officer')
  checkpoint = await readRow("select id, site_id, name from checkpoints where name = 'Site Gate'")
})

beforeEach(async () => {
  // Nothing is sent by itself: the tests ask for every sync.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] })
  happenedAt = Date.now() - 10 * MINUTE
  page = await openPage()
  await signIn('officer')
})

afterEach(() => void vi.useRealTimers())

const addChat = (content: string) => page.enqueueChat(officer.id, null, content, null)
const readEntries = (content: string) => backend.sql('select * from log_entries where content = $1', [content])
const countRows = async (table: string, timestamp: number) =>
  (await backend.sql(`select id from ${table} where "timestamp" = $1`, [new Date(timestamp).toISOString()])).length
const refuseWrites = (answer: () => Response) =>
  interceptRequests(({ url, method }) => (method === 'POST' && url.pathname.includes('/rest/') ? answer() : undefined))

describe('the device dates its work wrongly', () => {
  const HOUR = 60 * MINUTE

  it.each([
    ['3 hours ahead all night', 3 * HOUR, 3 * HOUR],
    ['3 hours behind all night', -3 * HOUR, -3 * HOUR],
    ['right, but set back 5 hours before the sync', 0, -5 * HOUR],
    ['3 hours ahead, and put right before the sync', 3 * HOUR, 0],
  ])('by a clock that was %s', async (name, errorAtNight, errorAtSync) => {
    const now = Date.now()
    const secondClock = [4, 3, 1].map((hoursAgo) => now - hoursAgo * HOUR)
    const { requireBackendClient } = await import('../backendClient')
    vi.setSystemTime(now - 5 * HOUR + errorAtNight)
    const answer = { headers: { Date: new Date(now - 5 * HOUR).toUTCString() } }
    interceptRequests(() => Response.json([], answer))
    await requireBackendClient().from('sites').select('id')
    interceptRequests(null)
    for (const time of secondClock) {
      vi.setSystemTime(time + errorAtNight)
      addChat(name)
    }
    vi.setSystemTime(now + errorAtSync)
    expect(await page.syncAll()).toMatchObject({ synced: 3, failed: 0 })
    const rows = await backend.sql<{ timestamp: string }>(
      'select "timestamp" from log_entries where content = $1 order by "timestamp"',
      [name],
    )
    const errorsS = rows.map(({ timestamp }, i) => Math.round((Date.parse(timestamp) - (secondClock[i] ?? 0)) / 5000))
    expect(errorsS.map(Math.abs)).toEqual([0, 0, 0])
  })
})

it.each([
  ['while the sender is confirmed', 'GET', '/auth/v1/user', 0],
  ['while an entry is on its way', 'POST', '/rest/v1/log_entries', 1],
])('ends with a sign-out %s: nothing of what is left may go in the name of the next person', async (...signOut) => {
  const [, endMethod, path, synced] = signOut
  for (const content of ['One', 'Other']) addChat(content)
  interceptRequests(({ url, method }) => {
    if (method === endMethod && url.pathname.endsWith(path)) page.endSync()
    return undefined
  })
  expect(await page.syncAll()).toMatchObject({ synced, failed: 0 })
  expect(page.listUnsent(officer.id).map(({ retryCount }) => retryCount)).toEqual(Array(2 - synced).fill(0))
})

describe('an entry kept on the device', () => {
  const entry = (given: Partial<LogEntry>): LogEntry => ({
    id: crypto.randomUUID(),
    timestamp: happenedAt,
    type: 'CHAT',
    content: 'Something happened',
    audience: 'both',
    ...given,
    metadata: { userId: officer.id, siteId: checkpoint.site_id, ...given.metadata },
  })

  it.each<Partial<LogEntry>>([
    { type: 'OBSERVATION', content: 'A door stands open' },
    { type: 'OBSERVATION', content: 'A dictated note', audience: 'officer' },
    { type: 'SYSTEM', content: 'Patrol Started', audience: 'admin' },
    { type: 'CHAT', content: 'Marcus: hello', audience: 'officer' },
    { type: 'INCIDENT', content: '[FIRE] Smoke', metadata: { severity: 'LOW', category: 'FIRE' } },
    { type: 'SCAN', content: 'Checkpoint Scanned (GPS Unverified): Site Gate', audience: 'admin' },
  ])('arrives as the $type "$content" that it was, when it was, and once', async (given) => {
    const { queueLogOffline, getOfflineLogs } = await import('../offlineLogService')
    const kept = entry(given)
    if (kept.type === 'SCAN')
      Object.assign(kept.metadata ?? {}, { checkpointId: checkpoint.id, checkpointName: 'Site Gate' })
    queueLogOffline(kept)
    queueLogOffline(kept)
    await page.whenSaved()
    expect(page.getStatus().queueSize).toBe(1)
    expect(getOfflineLogs()).toEqual([])

    interceptRequests(({ url, method }) =>
      method === 'POST' && url.pathname.includes('/rest/') ? 'cut-after' : undefined,
    )
    expect(await page.syncAll()).toMatchObject({ success: false, synced: 0, failed: 1, remaining: 1 })
    interceptRequests(null)
    expect(await page.syncAll()).toMatchObject({ success: true, synced: 1, failed: 0, remaining: 0 })
    expect(await backend.sql('select * from log_entries where id = $1', [kept.id])).toMatchObject([
      {
        type: kept.type,
        content: kept.content,
        audience: kept.audience,
        user_id: officer.id,
        site_id: checkpoint.site_id,
        severity: kept.metadata?.severity ?? null,
        timestamp: expect.toSatisfy((time) => new Date(time).getTime() === happenedAt),
      },
    ])
  })
})

describe('an entry that is corrected while it waits', () => {
  const texts = async (id: string) =>
    (await backend.sql<{ content: string }>('select content from log_entries where id = $1', [id])).map(
      ({ content }) => content,
    )
  const write = async (id: string) => {
    const { createLogEntry } = await import('../logService')
    await createLogEntry(officer.id, null, 'OBSERVATION', 'A door stands open', null, {}, id)
  }

  it.each(['cut', 'cut-after'] as const)('takes the correction along: first write %s', async (fault) => {
    const { deleteLogEntry, updateLogEntryContent } = await import('../logService')
    const [edited, deleted] = [crypto.randomUUID(), crypto.randomUUID()]
    interceptRequests(({ method }) => (method === 'POST' ? fault : undefined))
    await write(edited)
    await write(deleted)
    await updateLogEntryContent(edited, 'A window stands open')
    await deleteLogEntry(deleted)
    interceptRequests(null)
    expect(await page.syncAll()).toMatchObject({ success: true, remaining: 0 })
    expect(await texts(edited)).toEqual(['A window stands open'])
    expect(await texts(deleted)).toEqual([])
  })

  it('takes the correction along from the middle of a replay', async () => {
    const { deleteLogEntry } = await import('../logService')
    const id = crypto.randomUUID()
    interceptRequests(() => 'cut')
    await write(id)
    let deletion: Promise<void> | undefined
    interceptRequests(({ method }) => {
      if (method === 'POST') deletion ??= deleteLogEntry(id)
      return undefined
    })
    await page.syncAll()
    await deletion
    expect(await texts(id)).toHaveLength(1)
    await page.syncAll()
    expect(await texts(id)).toEqual([])
  })

  it('is corrected after its first write has ended', async () => {
    const { createLogEntry, deleteLogEntry } = await import('../logService')
    const id = crypto.randomUUID()
    const write = createLogEntry(officer.id, null, 'OBSERVATION', 'A door stands open', null, {}, id)
    await Promise.all([write, deleteLogEntry(id)])
    expect(await texts(id)).toEqual([])
  })
})

it('stamps the checkpoint of a late scan, but never back', async () => {
  const scan = (scannedAt: number) =>
    page.enqueueScan(officer.id, checkpoint.id, checkpoint.site_id, checkpoint.name, null, { scannedAt })
  const readLastScan = async () => {
    const row = await readRow<{ last_scanned: string }>('select last_scanned from checkpoints where id = $1', [
      checkpoint.id,
    ])
    return new Date(row.last_scanned).getTime()
  }
  scan(happenedAt + MINUTE)
  await page.syncAll()
  expect(await readLastScan()).toBe(happenedAt + MINUTE)
  scan(happenedAt)
  await page.syncAll()
  expect(await readLastScan()).toBe(happenedAt + MINUTE)
})

it('saves positions, speed anomalies and geofence events once, with their times', async () => {
  const { start } = await readRow<{ start: string }>('select max(start_time) as start from shifts where user_id = $1', [
    officer.id,
  ])
  const onShift = new Date(start).getTime() + 123
  const place = { lat: 37.8, lng: -122.2 }
  page.enqueuePathPoints(officer.id, [{ ...place, timestamp: onShift }])
  page.enqueueSpeedAnomaly(officer.id, {
    organizationId: officer.organizationId,
    fromLocationLat: 1,
    fromLocationLng: 1,
    toLocationLat: 2,
    toLocationLng: 2,
    distanceMeters: 5000,
    timeSeconds: 10,
    speedMps: 500,
    speedKmh: 1800,
    anomalyType: 'TELEPORT',
    timestamp: happenedAt,
  })
  page.enqueueGeofenceEvent(officer.id, {
    organizationId: officer.organizationId,
    siteId: checkpoint.site_id,
    eventType: 'DEPARTURE',
    locationLat: place.lat,
    locationLng: place.lng,
    distanceFromSite: 400,
    timestamp: happenedAt,
  })
  const answered = new Set<string>()
  interceptRequests(({ url }) => {
    if (!/speed_anomalies|log_geofence_event/.test(url.pathname) || answered.has(url.pathname)) return undefined
    answered.add(url.pathname)
    return 'cut-after'
  })
  expect(await page.syncAll()).toMatchObject({ synced: 1, failed: 2 })
  expect(await page.syncAll()).toMatchObject({ success: true, remaining: 0 })
  expect(await countRows('speed_anomalies', happenedAt)).toBe(1)
  expect(await countRows('geofence_events', happenedAt)).toBe(1)
  expect(await countRows('guard_paths', onShift)).toBe(1)
})

it('alerts the administrators of a severe incident once it has arrived, however often that breaks off', async () => {
  const place = { offSiteWarning: true, siteDistanceMeters: 1223 }
  const metadata = { category: 'FIRE', severity: 'HIGH', description: 'Smoke in the cellar', ...place }
  const id = page.enqueueIncident(officer.id, checkpoint.site_id, '[FIRE] Smoke in the cellar', null, metadata)
  const faults = ['cut', 'cut-after'] as const
  let attempts = 0
  interceptRequests(({ url }) => (url.pathname.endsWith('/raise-alert') ? faults[attempts++] : undefined))
  for (const remaining of [1, 1, 0]) expect(await page.syncAll()).toMatchObject({ remaining })
  const alerts = await backend.sql("select * from admin_alerts where metadata->>'incidentId' = $1", [id])
  expect(alerts).toMatchObject([
    { id, type: 'FIRE', details: 'Officer at site (phone 1.2km away): Smoke in the cellar' },
  ])
})

it('calls for help although the backend refuses the entry', async () => {
  const metadata = { category: 'FIRE', severity: 'CRITICAL', description: 'Smoke' }
  const id = page.enqueueIncident(officer.id, checkpoint.site_id, '[FIRE] Smoke', null, metadata)
  interceptRequests(({ url, method }) =>
    method === 'POST' && url.pathname.endsWith('/log_entries')
      ? Response.json({ message: 'Refused' }, { status: 400 })
      : undefined,
  )
  await page.syncAll()
  await vi.waitFor(async () =>
    expect(await backend.sql('select type from admin_alerts where id = $1', [id])).toEqual([{ type: 'EMERGENCY' }]),
  )
})

it('repeats a call for help that was refused', async () => {
  const metadata = { category: 'FIRE', severity: 'CRITICAL' }
  const id = page.enqueueIncident(officer.id, checkpoint.site_id, '[FIRE] Smoke', null, metadata)
  interceptRequests(({ url }) =>
    url.pathname.endsWith('/raise-alert') ? Response.json({ error: 'row-level security' }) : undefined,
  )
  expect(await page.syncAll()).toMatchObject({ failed: 1, remaining: 1 })
  interceptRequests(null)
  expect(await page.syncAll()).toMatchObject({ synced: 1, remaining: 0 })
  expect(await backend.sql('select from admin_alerts where id = $1', [id])).toHaveLength(1)
})

it('keeps path points that join a path while it is being sent', async () => {
  const { start } = await readRow<{ start: string }>('select max(start_time) as start from shifts where user_id = $1', [
    officer.id,
  ])
  const point = (offset: number) => ({ lat: 37.8, lng: -122.2, timestamp: new Date(start).getTime() + offset })
  page.enqueuePathPoints(officer.id, [point(201)])
  let isSending = false
  interceptRequests(({ url, method }) => {
    if (method === 'POST' && url.pathname.includes('record_path') && !isSending) {
      isSending = true
      page.enqueuePathPoints(officer.id, [point(202)])
    }
    return undefined
  })
  expect(await page.syncAll()).toMatchObject({ synced: 1, remaining: 1 })
  expect(await page.syncAll()).toMatchObject({ synced: 1, remaining: 0 })
  expect(await countRows('guard_paths', point(201).timestamp)).toBe(1)
  expect(await countRows('guard_paths', point(202).timestamp)).toBe(1)
})

describe('without the officer', () => {
  const suspend = (isSuspended: boolean) =>
    backend.sql('update organizations set is_suspended = $1 where id = $2', [isSuspended, officer.organizationId])

  it.each([
    { case: 'somebody else is signed in', leave: () => signIn('otherOfficer'), comeBack: () => signIn('officer') },
    {
      case: 'the backend has dropped the session',
      leave: () => backend.sql('delete from auth.sessions where user_id = $1', [officer.id]),
      comeBack: () => signIn('officer'),
    },
    { case: 'the agency is suspended', leave: () => suspend(true), comeBack: () => suspend(false) },
  ])('everything waits untouched while $case', async ({ leave, comeBack }) => {
    const id = page.enqueueScan(officer.id, checkpoint.id, checkpoint.site_id, checkpoint.name, null)
    await leave()
    expect(await page.syncAll()).toMatchObject({ synced: 0, failed: 0, remaining: 1 })
    expect(page.getAction(id)).toMatchObject({ retryCount: 0 })
    await comeBack()
    expect(await page.syncAll()).toMatchObject({ success: true, synced: 1, remaining: 0 })
    expect(await backend.sql('select id from log_entries where id = $1', [id])).toHaveLength(1)
  })
})

describe('an action that fails', () => {
  it('is given up with its reason when its checkpoint is gone, but the scan is on the timeline', async () => {
    const gone = crypto.randomUUID()
    const id = page.enqueueScan(officer.id, gone, null, 'Old gate', null)
    expect(await page.syncAll()).toMatchObject({ success: false, failed: 1, remaining: 0 })
    expect(page.getDeadLetterQueue()).toMatchObject([
      { lastError: `Resource deleted: checkpoint ${gone} no longer exists` },
    ])
    expect(await readEntries('Verified Checkpoint: Old gate')).toMatchObject([{ id, type: 'SCAN' }])
  })

  it.each([
    { status: 400, code: '22P02', message: 'invalid input syntax', deadAfter: 1 },
    { status: 401, code: 'PGRST303', message: 'JWT issued at future', deadAfter: 3 },
    { status: 403, code: '42501', message: 'row-level security', deadAfter: 3 },
  ])('with $status $code is given up after $deadAfter attempts', async ({ status, code, message, deadAfter }) => {
    refuseWrites(() => Response.json({ code, message }, { status }))
    addChat('Refused')
    for (let attempt = 1; attempt < deadAfter; attempt++) {
      await page.syncAll()
      expect(page.getDeadLetterCount()).toBe(0)
    }
    await page.syncAll()
    expect(page.getDeadLetterQueue()).toMatchObject([{ lastError: message, retryCount: deadAfter }])
    interceptRequests(null)
    await page.syncAll()
    expect(page.getDeadLetterCount()).toBe(1)
  })

  it('goes again by itself once a person has asked for another attempt', async () => {
    refuseWrites(() => Response.json({ message: 'Refused' }, { status: 400 }))
    addChat('Second attempt')
    await page.syncAll()
    interceptRequests(null)
    await vi.advanceTimersByTimeAsync(60_000)
    expect(page.getDeadLetterCount()).toBe(1)
    page.retryAllDeadLetterItems()
    await vi.advanceTimersByTimeAsync(60_000)
    await vi.waitFor(() => expect(page.getStatus().queueSize).toBe(0))
    expect(await readEntries('Second attempt')).toHaveLength(1)
  })

  it('after most of an hour on a dead line goes again as soon as any request gets through', async () => {
    const { requireBackendClient } = await import('../backendClient')
    addChat('Last scan of the night')
    interceptRequests(() => 'cut')
    // By then the pauses are at their longest. After an hour the session would have to be renewed first, by a clock that stands.
    for (let minute = 0; minute < 50; minute++) await vi.advanceTimersByTimeAsync(MINUTE)
    expect(page.getStatus().queueSize).toBe(1)
    interceptRequests(null)
    const isBackSince = Date.now()
    await requireBackendClient().from('sites').select('id')
    await vi.waitFor(async () => {
      await vi.advanceTimersByTimeAsync(1000)
      expect(page.getStatus().queueSize).toBe(0)
    }, 5000)
    expect(Date.now() - isBackSince).toBeLessThan(MINUTE)
  })

  it('for a backend that is down costs few attempts, and everything arrives when it is well', async () => {
    const contents = Array.from({ length: 8 }, (_, index) => `Outage ${index}`)
    for (const content of contents) addChat(content)
    refuseWrites(() => Response.json({ message: 'Service unavailable' }, { status: 503 }))
    for (let sync = 1; sync <= 3; sync++) {
      expect(await page.syncAll()).toMatchObject({ success: false, failed: 3 })
    }
    expect([page.getDeadLetterCount(), page.getStatus().queueSize]).toEqual([3, 8])

    interceptRequests(null)
    expect(await page.syncAll()).toMatchObject({ success: true, synced: 5, remaining: 3 })
    expect(await page.syncAll()).toMatchObject({ success: true, synced: 3, remaining: 0 })
    for (const content of contents) expect(await readEntries(content)).toHaveLength(1)
  })

  it('for a database that restarts arrives as soon as it is back', async () => {
    const message = 'Could not query the database for the schema cache. Retrying.'
    refuseWrites(() => Response.json({ code: 'PGRST002', message }, { status: 503 }))
    const contents = ['During the restart', 'Right after the restart']
    for (const content of contents) addChat(content)
    await page.syncAll()
    interceptRequests(null)
    expect(await page.syncAll()).toMatchObject({ success: true, synced: 2, remaining: 0 })
    for (const content of contents) expect(await readEntries(content)).toHaveLength(1)
  })

  it('for a column that the database gets only later arrives then', async () => {
    refuseWrites(() => Response.json({ code: 'PGRST204', message: "Could not find the 'x' column" }, { status: 400 }))
    const contents = ['During the release', 'Right after it']
    for (const content of contents) addChat(content)
    await page.syncAll()
    interceptRequests(null)
    // Until then nothing is sent that the database would refuse alike.
    vi.setSystemTime(Date.now() + 6 * MINUTE)
    expect(await page.syncAll()).toMatchObject({ success: true, synced: 1, remaining: 1 })
    expect(await page.syncAll()).toMatchObject({ success: true, synced: 1, remaining: 0 })
    for (const content of contents) expect(await readEntries(content)).toHaveLength(1)
  })

  it('for a backend that was down is still there after a week, when other failures go', async () => {
    const failedAt = Date.now() - 8 * 24 * 60 * MINUTE
    const entries = [true, false].map((isPassing) => ({
      id: String(isPassing),
      type: 'CHAT',
      payload: { userId: crypto.randomUUID() },
      timestamp: failedAt,
      failedAt,
      isPassing,
    }))
    localStorage.setItem('tq_offline_dead_letter', JSON.stringify(entries))
    page = await openPage()
    const scan = page.enqueueScan(officer.id, crypto.randomUUID(), null, 'Old gate', null)
    await page.syncAll()
    expect(page.getDeadLetterQueue().map(({ id }) => id)).toEqual(['true', scan])
  })

  it('for want of an answer is tried again later', async () => {
    const id = addChat('Silence')
    const { fetch } = globalThis
    vi.stubGlobal('fetch', (...[url, init]: Parameters<typeof fetch>) =>
      init?.method === 'POST' ? new Promise(() => {}) : fetch(url, init),
    )
    const sync = page.syncAll()
    await vi.waitFor(() => expect(page.isSyncInProgress()).toBe(true))
    await vi.advanceTimersByTimeAsync(15_000)
    vi.unstubAllGlobals()
    expect(await sync).toMatchObject({ success: false, failed: 1, remaining: 1 })
    expect(page.getAction(id)).toMatchObject({ retryCount: 1 })
  })
})
