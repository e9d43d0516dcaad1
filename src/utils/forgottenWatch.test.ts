/*
 * Two tables run against watches that start at 0, so that expected times read as hours since the
 * start. The first lays one change over a locked shift and expects the last sign of the officer,
 * or null. The second gives only positions and expects the start of a long pause.
 */
import { expect, it } from 'vitest'
import { findForgottenEnd, findLongPause } from './forgottenWatch'

const HOUR = 3_600_000
const scan = { id: 'scan', type: 'SCAN', content: 'Gate', timestamp: 8 * HOUR } as const
/**
 * Without a location or an action this entry is no sign of the officer. If it counted, the rows
 * that expect 8 would give 11.
 */
const warning = { id: 'warning', type: 'SYSTEM', content: 'MISSED SCAN', timestamp: 11 * HOUR } as const
const at = (hours: number) => ({ lat: 1, lng: 1, timestamp: hours * HOUR })

it.each([
  ['after a night at home', { path: [at(0), at(23)] }, 23.5, 8],
  ['with a position after the last entry', { path: [at(9)] }, 23.5, 9],
  ['of which nothing is known but its start', { logs: [] }, 23.5, 0],
  ['of an officer who works late', { path: [at(12)] }, 13, null],
  ['of an officer who is still at work', { logs: [scan, { ...scan, timestamp: 13 * HOUR }] }, 14, null],
  [
    'of an officer who waits for the relief after a quiet night',
    { logs: [{ ...scan, timestamp: 13 * HOUR }] },
    14,
    null,
  ],
  ['whose officer adds something the next morning', { logs: [scan, { ...scan, timestamp: 17 * HOUR }] }, 20, 8],
  ['that was extended until now', { overrideUntil: 13 * HOUR }, 13.25, null],
  ['that was extended before the officer went home', { overrideUntil: 13 * HOUR }, 23.5, 11],
  ['that is not locked', { lockedAt: null }, 23.5, null],
])('a watch %s', (_, changes, nowHours, expected) => {
  // The lock at 12.25 h parts early signs from late ones: after it a position counts for nothing,
  // while a scan at 13 h still does.
  const shift = {
    shiftStartTime: 0,
    lockedAt: 12.25 * HOUR,
    overrideUntil: null,
    logs: [scan, warning],
    path: [],
    ...changes,
  }
  expect(findForgottenEnd(shift, nowHours * HOUR)).toBe(expected === null ? null : expected * HOUR)
})

it.each([
  ['a visit that was ended at the next one', [at(0.5), at(9.9)], 10, 0.5],
  ['a watch with the phone in the hand', [at(0.5), at(7)], 10, null],
  ['whoever has worked on for long since the pause', [at(0.5), at(9)], 10, null],
])('finds the pause of %s', (_, path, nowHours, expected) => {
  // The one checkpoint sets no cadence, so the default applies. With none at all the minimum would
  // be Infinity and no pause would be found. In the first row 9.9 h lies within the last half hour
  // and is skipped, which leaves 0.5 h.
  const pause = findLongPause({ shiftStartTime: 0, logs: [warning], path, checkpoints: [{}] }, nowHours * HOUR)
  expect(pause).toBe(expected === null ? null : expected * HOUR)
})
