import { expect, it } from 'vitest'
import type { AdminAlert } from '../types/alert'
import { listPopUps } from './adminAlerts'

const HOUR_MS = 3_600_000

it.each([
  ['FIRE', 90, 0, true],
  ['FIRE', 170, 0, false],
  ['FIRE', 60, 60, true],
  ['GPS_OVERRIDE', 2, 8, false],
  ['MISSED_SCAN', 3, 0, true],
  // No mail tells it.
  ['LOCATION_MISMATCH', 2, 0, true],
  ['LOCATION_MISMATCH', 30, 30, false],
])('%s of %i hours ago on a page that has been open for %i hours: %s', (type, age, open, isShown) => {
  const now = 1000 * HOUR_MS
  const alert = { type, timestamp: now - age * HOUR_MS, read: false } as AdminAlert
  const { incidents, routine } = listPopUps([alert], now, now - open * HOUR_MS)
  expect(incidents.length + routine.length > 0).toBe(isShown)
})

it.each([
  [60, [], 1],
  [60, [{ type: 'GUARD_HEARD_AGAIN', age: 50 }], 0],
  [170, [], 0],
])('a phone that fell silent %i hours ago, then %j: %i pop-ups', (age, later, count) => {
  const now = 1000 * HOUR_MS
  const alerts = [...later, { type: 'GUARD_UNRESPONSIVE', age }].map(
    (alert) => ({ type: alert.type, officer_id: 'o1', timestamp: now - alert.age * HOUR_MS }) as AdminAlert,
  )
  expect(listPopUps(alerts, now, now).silences).toHaveLength(count)
})

it('a silent phone that was closed comes up again while its officer has not been found', () => {
  const alert = { type: 'GUARD_UNRESPONSIVE', officer_id: 'o1', timestamp: 0, hiddenUntil: HOUR_MS } as AdminAlert
  const count = (hour: number) => listPopUps([alert], hour * HOUR_MS, 0).silences.length
  expect([count(0.9), count(1)]).toEqual([0, 1])
})

it('shows the silence of an officer who has called for help before others', () => {
  const silence = { type: 'GUARD_UNRESPONSIVE' }
  const alerts = [
    { ...silence, officer_id: 'ben', timestamp: 3 },
    { ...silence, officer_id: 'ann', timestamp: 2, metadata: { hasCalled: true } },
    { ...silence, officer_id: 'ann', timestamp: 1, metadata: { hasCalled: true } },
  ] as AdminAlert[]
  expect(listPopUps(alerts, 4, 0).silences.map(({ timestamp }) => timestamp)).toEqual([2, 3])
})

it.each([
  ['GUARD_UNRESPONSIVE', 0],
  ['EMERGENCY', 0],
  ['FIRE', 1],
])('a phone that was heard again, and then %s: %i notes of its return', (type, count) => {
  const alerts = [
    { type, officer_id: 'ann', timestamp: 2 },
    { type: 'GUARD_HEARD_AGAIN', officer_id: 'ann', timestamp: 1 },
  ] as AdminAlert[]
  expect(listPopUps(alerts, 3, 0).returns).toHaveLength(count)
})
