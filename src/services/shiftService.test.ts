import { beforeAll, describe, expect, it, vi } from 'vitest'
import { backend, interceptRequests, signIn } from '../testing/backend'
import { addShift, addSite, findPerson, readRow } from '../testing/rows'
import { ShiftEventType } from '../types/shift'
import {
  buildGuardConversationId,
  completeShift,
  createShiftEvent,
  fetchShiftEventsForReport,
  requestShiftExtension,
} from './shiftService'

const MINUTE = 60_000
let officerId: string
let organizationId: string
let siteId: string

beforeAll(async () => {
  await signIn('officer')
  ;({ id: officerId, organizationId } = await findPerson('officer'))
  siteId = await addSite(organizationId, 'Mill')
})

const begin = (startTime?: number) => addShift({ id: officerId, organizationId }, startTime, siteId)

describe('a shift', () => {
  it('is recorded, found, extended and completed', async () => {
    const startTime = Date.now()
    const shiftId = await begin(startTime)
    await createShiftEvent(shiftId, organizationId, ShiftEventType.NOTE, 'All quiet', { lat: 1, lng: 2 })
    expect(await requestShiftExtension(shiftId, organizationId, 'Ada', 90)).toBe(true)
    expect(await completeShift(shiftId)).toBe(true)

    const row = await readRow<{ conversation_id: string; status: string; override_until: Date }>(
      'select conversation_id, status, override_until from shifts where id = $1',
      [shiftId],
    )
    expect(row).toMatchObject({ conversation_id: buildGuardConversationId(officerId, startTime), status: 'COMPLETED' })
    expect(new Date(row.override_until).getTime()).toBeGreaterThanOrEqual(startTime + 90 * MINUTE)

    const events = await fetchShiftEventsForReport(officerId, organizationId, startTime)
    expect(events.map(({ event_type, content }) => [event_type, content])).toEqual([
      ['NOTE', 'All quiet'],
      ['SHIFT_EXTENDED', 'Ada extended shift by 90 minutes'],
    ])
    expect(events[0]).toMatchObject({ location_lat: 1, location_lng: 2, metadata: {} })
    expect(events[1]?.metadata).toMatchObject({ extension_minutes: 90 })
  })

  it('is found for a report from a start up to a minute off', async () => {
    const startTime = Date.now() - 1000 * MINUTE
    await createShiftEvent(await begin(startTime), organizationId, ShiftEventType.NOTE, 'Here')
    expect(await fetchShiftEventsForReport(officerId, organizationId, startTime + 59_000)).toHaveLength(1)
    expect(await fetchShiftEventsForReport(officerId, organizationId, startTime + 61_000)).toEqual([])
  })

  it('is unlocked by an extension, also on a phone whose clock runs behind', async () => {
    const shiftId = await begin()
    await backend.sql(`update shifts set status = 'LOCKED' where id = $1`, [shiftId])
    vi.useFakeTimers({ now: Date.now() - 180 * MINUTE, toFake: ['Date'] })
    await requestShiftExtension(shiftId, organizationId, 'Ada')
    vi.useRealTimers()
    expect(await readRow('select status from shifts where id = $1', [shiftId])).toEqual({ status: 'ACTIVE' })
  })

  it('is not reported as changed when the row is not there', async () => {
    const unknownId = crypto.randomUUID()
    expect(await completeShift(unknownId)).toBe(false)
    expect(await requestShiftExtension(unknownId, organizationId, 'Ada')).toBe(false)
  })
})

it('takes an insert that the browser sends twice for one', async () => {
  interceptRequests(() => 'twice')
  const shiftId = await begin()
  await createShiftEvent(shiftId, organizationId, ShiftEventType.NOTE, 'Once')
  expect(await backend.sql('select id from shift_events where shift_id = $1', [shiftId])).toHaveLength(1)
})

it('names a conversation without a shift by the UTC date', () => {
  vi.useFakeTimers({ now: Date.parse('2024-03-10T23:30:00-05:00'), toFake: ['Date'] })
  expect(buildGuardConversationId('u')).toBe('guard-u-2024-03-11')
  vi.useRealTimers()
})
