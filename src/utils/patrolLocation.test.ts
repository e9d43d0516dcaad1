import { expect, test } from 'vitest'
import type { GpsSignalState } from '../types/gps'
import type { Site } from '../types/site'
import { checkPatrolLocation } from './patrolLocation'

const site = (changes: Partial<Site> = {}): Site => ({
  id: 's',
  name: 'Dock',
  clientName: '',
  address: '',
  location: { lat: 37.8, lng: -122.27, timestamp: 0 },
  checkpoints: [],
  contactName: '',
  contactPhone: '',
  instructions: '',
  patrolScanRequired: false,
  geofenceRadius: 150,
  ...changes,
})
const NORTH = 1 / 111_194.93
const at = (metres: number, accuracy: number, status: GpsSignalState = 'locked') => ({
  status,
  accuracy,
  location: { lat: 37.8 + metres * NORTH, lng: -122.27, accuracy, timestamp: 0 },
})
const indoors = site({ isIndoorSite: true })
const unplaced = site({ location: { lat: 0, lng: 0, timestamp: 0 } })

test.each<[string, Site, ReturnType<typeof at>, object]>([
  ['within reach of the geofence', site(), at(1100, 20), { isOnSite: true, canStartPatrol: true }],
  ['beyond it', site(), at(1500, 20), { isOnSite: false, canStartPatrol: false }],
  ['outdoors with a vague fix', site(), at(1100, 150, 'weak_signal'), { isOnSite: true, canStartPatrol: false }],
  ['on a desk without GPS', site(), at(0, 1500, 'weak_signal'), { canStartPatrol: false }],
  ['indoors with a vague fix', indoors, at(10, 250), { canStartPatrol: true, needsIndoorOverride: true }],
  ['indoors with a good fix', indoors, at(10, 60), { canStartPatrol: true, needsIndoorOverride: false }],
  [
    'at a site without a place',
    unplaced,
    at(0, 600, 'weak_signal'),
    { siteLocationValid: false, isOnSite: true, distanceToSite: null, canStartPatrol: true },
  ],
  ['without a fix', site(), at(0, 10, 'timeout'), { canStartPatrol: false }],
  [
    'at a site whose place contradicts its address',
    site({ address: '1 Main St, Dallas, TX 75201', location: { lat: 34.05, lng: -118.25, timestamp: 0 } }),
    at(0, 10),
    { siteLocationValid: false, canStartPatrol: true },
  ],
])('an officer %s', (_, place, position, expected) => {
  expect(checkPatrolLocation(place, position)).toMatchObject(expected)
  expect(checkPatrolLocation(place, position, 'indoor')).toMatchObject({
    canStartPatrol: true,
    needsIndoorOverride: false,
  })
})
