import { expect, it } from 'vitest'
import { judgePosition, verifyCheckpointProximity } from './locationService'
import type { GeofenceState } from './sites/geofenceStates'

const SECOND = 1000
const START = Date.UTC(2026, 0, 1)

/** What each position, [second, metres from the centre, accuracy], raises at a site of 150 m. */
function follow(positions: [second: number, distanceM: number, accuracyM?: number][]) {
  let state: GeofenceState = {
    isWithinGeofence: true,
    lastEventType: null,
    lastEventTime: 0,
    consecutiveOutsideCount: 0,
  }
  return positions.map(([second, distance, accuracy = 10]) => {
    const { eventType, ...next } = judgePosition(state, distance, accuracy, 150, START + second * SECOND)
    state = next
    return eventType
  })
}

it.each([
  [
    'reports a departure at the third clear position',
    [
      [0, 0],
      [100, 250],
      [130, 250],
      [160, 250],
    ],
    [null, null, null, 'DEPARTURE'],
  ],
  [
    'counts the warm-up without reporting in it',
    [
      [0, 250],
      [30, 250],
      [60, 250],
      [91, 250],
    ],
    [null, null, null, 'DEPARTURE'],
  ],
  [
    'takes drift and wide fixes for nothing',
    [
      [0, 0],
      [100, 185],
      [130, 270, 80],
      [160, 250],
      [190, 185],
      [220, 250],
    ],
    [null, null, null, null, null, null],
  ],
  [
    'tells far away from away, once, and the return from it',
    [
      [0, 250],
      [91, 250],
      [121, 250],
      [200, 2000],
      [300, 2000],
      [400, 0],
      [430, 0],
    ],
    [null, null, 'DEPARTURE', 'OFF_SITE_ALERT', null, 'RETURN', null],
  ],
  [
    'says nothing of a return within a minute',
    [
      [0, 250],
      [91, 250],
      [121, 250],
      [150, 0],
    ],
    [null, null, 'DEPARTURE', null],
  ],
] as [string, [number, number, number?][], unknown[]][])('%s', (_, positions, events) => {
  expect(follow(positions)).toEqual(events)
})

it.each([
  [70, 35, true, 'Scan verified - poor GPS accuracy (+/-35m)'],
  [70, 15, false, 'Too far from checkpoint - 70m away (max 50m)'],
  [20, 5, true, 'Scan verified - 20m from checkpoint'],
])('a scan %i m away by a fix of %i m: %s', (meters, accuracy, verified, message) => {
  const position = { lat: 40 + meters / 111_195, lng: -70, timestamp: 0, accuracy }
  expect(verifyCheckpointProximity(position, { lat: 40, lng: -70 })).toMatchObject({ verified, message })
})
