import { expect, test } from 'vitest'
import type { GeoPoint, Site } from '../../types/site'
import { moveGlide } from './guardDots'
import { findArrows } from './guardPaths'
import { chooseCenter } from './useLiveMap'

const point = (lat: number, lng: number): GeoPoint => ({ lat, lng, timestamp: 0 })

test.each([
  [2, []],
  [3, [1]],
  [100, [12, 24, 36, 48, 60, 72, 84, 96]],
])('a path of %i points has arrows at %j', (count, expected) => {
  const path = Array.from({ length: count }, (_, index) => point(0, index))
  const arrows = findArrows(path)
  expect(arrows.map(({ geometry }) => geometry.coordinates[0])).toEqual(expected)
  for (const { properties } of arrows) expect(properties?.bearing).toBeCloseTo(90)
})

test('a dot glides on over small moves, and from its last target to the next place', () => {
  const officer = { id: 'o', name: 'Elena', status: 'ON_PATROL' }
  const standing = moveGlide(undefined, officer, 37.8, -122.3, 0)
  expect(moveGlide(standing, { ...officer, status: 'INCIDENT' }, 37.800027, -122.3, 900)).toEqual({
    ...standing,
    status: 'INCIDENT',
  })
  expect(moveGlide(standing, officer, 37.80027, -122.3, 900)).toMatchObject({
    startLat: 37.8,
    targetLat: 37.80027,
    startTime: 900,
  })
})

const site = { location: point(37.8, -122.3), address: 'Oakland, CA' } as Site
const unplaced = { location: point(0, 0), address: '' } as Site
const gate = { id: 'gate', name: 'Gate', location: point(37.9, -122.4) }

test.each([
  ['the officer', point(37.7, -122.2), site, point(37.7, -122.2)],
  ['the site', point(0, 0), site, site.location],
  ['the first checkpoint', null, unplaced, gate.location],
])('the live map begins at %s', (_, position, place, expected) => {
  expect(chooseCenter(position, place, [gate])).toEqual(expected)
})
