import { expect, it } from 'vitest'
import { calculateDistance, formatDistance } from './distance'

it.each([
  ['a degree along the equator', [0, 0, 0, 1], 111_194.93],
  ['antipodes', [0, 0, 0, 180], 20_015_086.8],
  ['the same place', [52.5, 13.4, 52.5, 13.4], 0],
  ['a missing coordinate', [52.5, Number.NaN, 52.5, 13.4], 0],
] as const)('measures %s', (_, [lat1, lng1, lat2, lng2], meters) => {
  expect(calculateDistance(lat1, lng1, lat2, lng2)).toBeCloseTo(meters, 1)
})

it.each([
  [999.4, '999m'],
  [999.6, '1000m'],
  [1000, '1.0km'],
  [1150, '1.2km'],
  [1250, '1.3km'],
  [-250, '250m'],
  [Number.POSITIVE_INFINITY, '—'],
])('labels %d as %s', (meters, label) => {
  expect(formatDistance(meters)).toBe(label)
})
