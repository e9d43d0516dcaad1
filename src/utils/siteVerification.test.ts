import { expect, it } from 'vitest'
import type { Site } from '../types/site'
import { buildOffSiteAlert, verifyOnSite } from './siteVerification'

const METERS_PER_DEGREE = 111_195
const site = (geofenceRadius: number, lat = 40) =>
  ({ id: 's', name: 'Harbour', geofenceRadius, location: { lat, lng: lat && -70, timestamp: 0 } }) as Site
const fixAt = (meters: number, accuracy?: number) => ({ lat: 40 + meters / METERS_PER_DEGREE, lng: -70, accuracy })

it.each([
  ['drift beside a small site', 100, 140, 20, { isOffSite: false, geofenceBufferMeters: 25 }],
  ['clearly outside', 100, 140, 10, { isOffSite: true, alertEligible: true }],
  ['outside by a poor fix', 100, 300, 60, { isOffSite: true, alertEligible: false }],
  ['a large site', 300, 335, 0, { isOffSite: false, geofenceBufferMeters: 40 }],
  ['a site without a radius', 0, 175, 0, { isOffSite: false, geofenceRadiusMeters: 150 }],
])('judges %s', (_, radius, meters, accuracy, expected) => {
  expect(verifyOnSite(fixAt(meters, accuracy), site(radius))).toMatchObject(expected)
})

it('accuses nobody without a fix, or at a site that was never located', () => {
  expect(verifyOnSite(null, site(100))).toBeNull()
  expect(buildOffSiteAlert('CHECK_IN', 'Ada', fixAt(5000, 5), site(100, 0))).toBeNull()
  expect(buildOffSiteAlert('INCIDENT', 'Ada', fixAt(1500, 5), site(100))?.alertDetails).toBe(
    'Ada reported an incident at "Harbour" but GPS shows they were 1.5km away from the site.',
  )
})
