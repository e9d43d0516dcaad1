import { afterEach, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import { backend, interceptRequests, signIn, trackRequests } from '../testing/backend'
import { addShift, findPerson, readRow } from '../testing/rows'
import { LogEntryType } from '../types/log'
import { isNetworkError } from '../utils/networkErrors'
import { queueLogOffline } from './offlineLogService'
import { createShiftEvent } from './shiftService'

vi.mock('./offlineLogService', () => ({
  correctQueuedLog: vi.fn(),
  holdLog: () => () => {},
  queueLogOffline: vi.fn(),
}))

type Service = typeof import('./logService')

let log: Service
let officerId: string
let organizationId: string

beforeAll(async () => {
  await signIn('officer')
  ;({ id: officerId, organizationId } = await findPerson('officer'))
})

beforeEach(async () => {
  // A pause of the writes lasts as long as the page: a new page for each test.
  vi.resetModules()
  log = await import('./logService')
  vi.mocked(queueLogOffline).mockClear()
})

afterEach(() => vi.useRealTimers())

const write = (id: string = crypto.randomUUID(), options = {}) =>
  log.createLogEntry(officerId, null, LogEntryType.OBSERVATION, 'A door stands open', null, {}, id, undefined, options)
const readEntry = (id: string) => readRow<{ timestamp: string }>('select * from log_entries where id = $1', [id])
const getQueuedEntries = () => vi.mocked(queueLogOffline).mock.calls.map(([entry]) => entry)
const readRows = (id: string) => backend.sql('select * from log_entries where id = $1', [id])

describe('a written entry', () => {
  it('stands once, whoever writes it twice', async () => {
    const id = crypto.randomUUID()
    await Promise.all([write(id), write(id)])
    await write(id, { throwOnFailure: true })
    expect(await readRows(id)).toHaveLength(1)
  })

  it('has the audience of its type, the severity of an incident and the time of the event', async () => {
    const id = crypto.randomUUID()
    const occurredAt = Date.now() - 3_600_000
    const location = { lat: 1, lng: 2, timestamp: occurredAt }
    const metadata = { severity: 'HIGH', category: 'FIRE' }
    await log.createLogEntry(officerId, null, 'INCIDENT', 'Smoke', location, metadata, id, undefined, { occurredAt })
    const row = await readEntry(id)
    expect(row).toMatchObject({ audience: 'both', severity: 'HIGH', metadata, location_lat: 1, location_lng: 2 })
    expect(Date.parse(row.timestamp)).toBe(occurredAt)

    const fromFastClock = crypto.randomUUID()
    await write(fromFastClock, { occurredAt: Date.now() + 3_600_000 })
    expect(Date.parse((await readEntry(fromFastClock)).timestamp)).toBeLessThanOrEqual(Date.now())
  })

  it.each([
    ['blank', '   '],
    ['longer than 50,000 characters', 'x'.repeat(50_001)],
  ])('is never %s', async (_, content) => {
    await expect(log.createLogEntry(officerId, null, 'CHAT', content, null)).rejects.toMatchObject({
      name: 'ValidationError',
    })
  })

  it('finds a scan of a checkpoint between two moments, whichever phone wrote it', async () => {
    const shiftId = await addShift({ id: officerId, organizationId })
    const occurredAt = Date.now() - 60_000
    const scan = { checkpointId: 'gate' }
    await log.createLogEntry(officerId, null, 'SCAN', 'Gate', null, scan, undefined, undefined, { shiftId, occurredAt })
    const ask = (checkpoint: string, since: number, until = Date.now()) =>
      log.hasScanned(shiftId, since, until, checkpoint)
    const answers = [await ask('gate', occurredAt - 1), await ask('gate', occurredAt), await ask('dock', 0)]
    expect(answers).toEqual([true, false, false])
    expect(await ask('gate', 0, occurredAt), 'a late one').toBe(false)
  })

  it.each([
    ['corrects', (id: string) => log.updateLogEntryContent(id, 'A window stands open')],
    ['deletes', (id: string) => log.deleteLogEntry(id)],
  ])('stands no more in the summary of its walk when its officer %s it', async (_, takeBack) => {
    const [id, walk] = [crypto.randomUUID(), crypto.randomUUID()]
    const shiftId = await addShift({ id: officerId, organizationId })
    const occurredAt = Date.now() - 60_000
    await write(id, { shiftId, occurredAt })
    const rain = { timestamp: occurredAt - 1, content: 'Rain' }
    const metadata = {
      ...{ patrolStartTime: occurredAt - 1000, patrolEndTime: occurredAt + 1000 },
      patrolEventDetails: [rain, { timestamp: occurredAt, content: 'A door stands open' }],
    }
    const text = 'Rain. A door stands open'
    await log.createLogEntry(officerId, null, 'PATROL_SUMMARY', text, null, metadata, walk, undefined, { shiftId })
    await createShiftEvent(shiftId, organizationId, 'NOTE', text, null, { ...metadata, originalLogId: walk })
    await takeBack(id)
    const told = { metadata: { patrolEventDetails: expect.arrayContaining([rain]) } }
    const rows = [await readEntry(walk), await readRow('select * from shift_events where shift_id = $1', [shiftId])]
    expect(rows).toMatchObject([told, told])
    expect(JSON.stringify(rows)).not.toContain('A door')
  })

  it('can be corrected and deleted together with its event, and says so when it is not there', async () => {
    const id = crypto.randomUUID()
    const shiftId = await addShift({ id: officerId, organizationId })
    await write(id, { shiftId })
    await createShiftEvent(shiftId, organizationId, 'NOTE', 'A door stands open', null, { originalLogId: id })
    await createShiftEvent(shiftId, organizationId, 'NOTE', 'Rain', null, { originalLogId: crypto.randomUUID() })
    const readEvents = () =>
      backend.sql('select content from shift_events where shift_id = $1 order by content', [shiftId])

    await log.updateLogEntryContent(id, 'A window stands open')
    expect(await readRows(id)).toMatchObject([{ content: 'A window stands open' }])
    expect(await readEvents()).toEqual([{ content: 'A window stands open' }, { content: 'Rain' }])
    await log.deleteLogEntry(id)
    expect(await readRows(id)).toEqual([])
    expect(await readEvents()).toEqual([{ content: 'Rain' }])
    await expect(log.updateLogEntryContent(id, 'Nothing')).rejects.toThrow('Nothing was changed')
  })
})

describe('a scan', () => {
  it('is written with its shift event, or with the text and metadata that the caller gives', async () => {
    const shift = await readRow<{ id: string }>(
      'insert into shifts (organization_id, user_id, start_time) values ($1, $2, now()) returning id',
      [organizationId, officerId],
    )
    const id = crypto.randomUUID()
    await log.logScanEvent(officerId, 'cp-1', null, 'Gate', null, undefined, shift.id, organizationId, {}, id)
    expect(await readRows(id)).toMatchObject([
      {
        content: 'Verified Checkpoint: Gate',
        audience: 'admin',
        metadata: { checkpointId: 'cp-1', checkpointName: 'Gate', scannedAt: expect.any(Number) },
      },
    ])
    await vi.waitFor(async () =>
      expect(await backend.sql('select event_type from shift_events where shift_id = $1', [shift.id])).toEqual([
        { event_type: 'SCAN' },
      ]),
    )

    const unverified = crypto.randomUUID()
    const content = 'Checkpoint Scanned (GPS Unverified): Gate'
    const metadata = { scanVerified: false }
    await log.logScanEvent(officerId, 'cp-1', null, 'Gate', null, metadata, null, undefined, { content }, unverified)
    expect(await readRows(unverified)).toMatchObject([{ content, metadata }])
  })

  it('waits on the device with everything that its replay needs', async () => {
    interceptRequests(() => 'cut')
    await log.logScanEvent(officerId, 'cp-1', null, 'Gate', null, { scanMethod: 'QR' })
    expect(getQueuedEntries()).toMatchObject([
      {
        type: 'SCAN',
        metadata: { scanMethod: 'QR', userId: officerId, siteId: null, checkpointId: 'cp-1', checkpointName: 'Gate' },
      },
    ])
  })
})

describe('a failed write', () => {
  it.each([
    ['is cut off before it arrives', 'cut', 0],
    ['is cut off before its answer arrives', 'cut-after', 1],
  ] as const)('that %s is kept under the same id', async (_, fault, storedRows) => {
    interceptRequests(() => fault)
    const id = crypto.randomUUID()
    await write(id)
    expect(getQueuedEntries()).toMatchObject([{ id, content: 'A door stands open' }])
    expect(await readRows(id)).toHaveLength(storedRows)

    interceptRequests(null)
    await write(id, { throwOnFailure: true })
    expect(await readRows(id)).toHaveLength(1)
  })

  it('on a connection that hangs keeps nobody waiting', async () => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
    const { updateCheckpointLastScanned } = await import('./checkpointService')
    vi.stubGlobal('fetch', () => new Promise(() => {}))
    const id = crypto.randomUUID()
    const [entry, ...raised] = [
      write(id),
      write(undefined, { throwOnFailure: true }).catch(isNetworkError),
      updateCheckpointLastScanned(crypto.randomUUID()).catch(isNetworkError),
    ]
    await vi.advanceTimersByTimeAsync(10_000)
    vi.unstubAllGlobals()
    await entry
    expect(getQueuedEntries()).toMatchObject([{ id }])
    expect(await Promise.all(raised)).toEqual([true, true])
  })

  it('is raised or dropped instead when the caller says so', async () => {
    interceptRequests(() => 'cut')
    await expect(write(undefined, { throwOnFailure: true })).rejects.toThrow('Failed to fetch')
    await write(undefined, { queueOnFailure: false })
    expect(getQueuedEntries()).toEqual([])
  })

  it.each([
    [
      'column',
      'log_entries rename column audience to audience_away',
      'log_entries rename column audience_away to audience',
    ],
    ['table', 'log_entries rename to log_entries_away', 'log_entries_away rename to log_entries'],
  ])('for a missing %s pauses the writes for five minutes', async (_, remove, restore) => {
    vi.useFakeTimers({ toFake: ['Date'] })
    await backend.sql(`alter table ${remove}`)
    try {
      await write()
    } finally {
      await backend.sql(`alter table ${restore}`)
    }
    vi.setSystemTime(Date.now() + 299_000)
    expect(await trackRequests(() => write())).toEqual([])
    await expect(write(undefined, { throwOnFailure: true })).rejects.toThrow(
      'Remote log writes are temporarily disabled',
    )
    expect(getQueuedEntries()).toHaveLength(2)

    vi.setSystemTime(Date.now() + 1000)
    const id = crypto.randomUUID()
    await write(id)
    expect(await readRows(id)).toHaveLength(1)
  })

  // Last, for the officer stays signed out.
  it('for a dropped session waits for the next sign-in', async () => {
    await backend.sql('delete from auth.sessions where user_id = $1', [officerId])
    const id = crypto.randomUUID()
    await write(id)
    expect(await readRows(id)).toEqual([])
    expect(getQueuedEntries()).toMatchObject([{ id }])
    await expect(write(undefined, { throwOnFailure: true })).rejects.toMatchObject({ status: 403 })
  })
})
