import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { OfflineActionType, QueuedAction } from '../types/offline'
import { createAction, cutToEssentials, mergePath, mergePing, parseActions, sortActions } from './offlineQueue'

const NOW = Date.UTC(2026, 0, 15, 12)

beforeEach(() => void vi.useFakeTimers({ now: NOW }))
afterEach(() => void vi.useRealTimers())

const position = { lat: 1, lng: 2, timestamp: NOW }
const path = (count: number, start = 0) =>
  Array.from({ length: count }, (_, index) => ({ lat: start + index, lng: 0, timestamp: NOW }))
const make = (type: OfflineActionType, timestamp = NOW) =>
  createAction({ type, payload: { userId: 'u' } as never, timestamp }) as QueuedAction
const makeMany = (type: OfflineActionType, count: number) =>
  Array.from({ length: count }, (_, index) => make(type, NOW + index))

it('sends calls for help first, then important actions, and of these the oldest', () => {
  const call = make('INCIDENT', 6)
  call.payload = { ...call.payload, metadata: { severity: 'CRITICAL' } } as never
  const queue = [make('PATH_POINTS', 1), make('CHAT', 3), make('SCAN', 5), make('OBSERVATION', 2), make('INCIDENT', 4)]
  expect(sortActions([...queue, call]).map(({ timestamp }) => timestamp)).toEqual([6, 4, 5, 2, 3, 1])
})

it.each([
  { high: 200, normal: 100, low: 100, kept: [125, 0, 0] },
  { high: 50, normal: 200, low: 200, kept: [50, 56, 19] },
  { high: 10, normal: 5, low: 3, kept: [10, 5, 3] },
])('keeps the oldest essentials of $high, $normal and $low actions', ({ high, normal, low, kept }) => {
  const queue = [...makeMany('PATH_POINTS', low), ...makeMany('CHAT', normal), ...makeMany('SCAN', high)]
  const essentials = cutToEssentials(queue)
  const ofPriority = (priority: string) => essentials.filter((action) => action.priority === priority)
  expect(['high', 'normal', 'low'].map((priority) => ofPriority(priority).length)).toEqual(kept)
  expect(ofPriority('high').at(-1)?.timestamp).toBe(NOW + (kept[0] ?? 0) - 1)
})

it('reads back what can be worked with, and refuses anything but a list', () => {
  const whole = make('SCAN')
  const stored = [whole, { ...whole, payload: undefined }, { ...whole, timestamp: '12:00' }, null]
  expect(parseActions(JSON.stringify(stored))).toEqual([whole])
  expect(() => parseActions('{}')).toThrow()
  expect(() => parseActions('[{')).toThrow()
})

describe('positions', () => {
  it.each([
    [59_000, 'u', true],
    [61_000, 'u', false],
    [1000, 'somebody else', false],
  ])('%d ms later from "%s" replace the waiting one: %s', (laterMs, userId, isMerged) => {
    const waiting = createAction({ type: 'LOCATION_PING', payload: { userId: 'u', location: null } }) as QueuedAction
    vi.advanceTimersByTime(laterMs)
    const merged = mergePing([make('CHAT'), waiting], { userId, location: position, batteryLevel: 40 })
    const expected = { id: waiting.id, timestamp: NOW + laterMs, payload: { location: position, batteryLevel: 40 } }
    if (isMerged) expect(merged).toMatchObject(expected)
    else expect(merged).toBeNull()
  })

  it('of a path join the waiting ones, of which the last 200 stay', () => {
    const waiting = createAction({ type: 'PATH_POINTS', payload: { userId: 'u', locations: path(150) } })
    const merged = mergePath([waiting], 'u', path(100, 150))
    expect(merged?.payload).toMatchObject({ locations: path(200, 50) })
    // The time tells a merged action from the one that was sent, even within one tick of the clock.
    expect(merged?.timestamp).toBeGreaterThan(waiting.timestamp)
    expect(mergePath([waiting], 'somebody else', path(1))).toBeNull()
  })
})
