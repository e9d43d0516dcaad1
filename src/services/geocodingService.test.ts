import { afterEach, beforeEach, describe, expect, it, test, vi } from 'vitest'
import { extractStateFromAddress } from '../utils/usAddress'
import { geocodeAddress, isValidLocation, validateCoordinatesForAddress } from './geocodingService'

const LOS_ANGELES = [-118.25, 34.05]
const DALLAS = [-96.8, 32.8]
const feature = (coordinates: number[], region_code?: string, feature_type = 'address') => ({
  geometry: { coordinates },
  properties: {
    feature_type,
    full_address: `in ${region_code}`,
    context: { region: { region_code }, place: { name: 'City' } },
  },
})
const answer = (...features: object[]) =>
  vi.spyOn(globalThis, 'fetch').mockImplementation(async () => Response.json({ features }))

let now = 1_800_000_000_000
beforeEach(() => {
  // Each test begins with a fresh allowance.
  now += 120_000
  vi.spyOn(Date, 'now').mockImplementation(() => now)
})
afterEach(() => vi.restoreAllMocks())

describe('geocoding', () => {
  test.each<[string, string, object[], object]>([
    [
      'takes the result of the named state',
      '500 Elm St, Dallas, TX 75201',
      [feature(LOS_ANGELES, 'CA'), feature(DALLAS, 'TX')],
      { result: { lat: 32.8, lng: -96.8, state: 'TX', confidence: 'high' } },
    ],
    [
      'takes no street for a state',
      '500 Texas St, Denver CO 80203',
      [feature([-104.98, 39.73], 'CO'), feature(DALLAS, 'TX')],
      { result: { lat: 39.73, lng: -104.98, state: 'CO', confidence: 'high' } },
    ],
    [
      'refuses Los Angeles for Texas',
      '500 Elm St, Dallas, TX 75201',
      [feature(LOS_ANGELES, 'CA')],
      { error: { code: 'SUSPICIOUS_LOCATION', details: { expectedState: 'TX', resultState: 'CA' } } },
    ],
    [
      'accepts it for an address without a state',
      '100 Oak Ave, Springfield',
      [feature(LOS_ANGELES, 'CA')],
      { result: { confidence: 'high' } },
    ],
    [
      'doubts another state',
      '1 Main St, Reno, NV',
      [feature(DALLAS, 'TX')],
      { result: { confidence: 'low', city: 'City' } },
    ],
    [
      'takes no town for an address in it',
      '4800 New Depot Rd, Dallas, TX 75201',
      [feature(DALLAS, 'TX', 'place')],
      { error: { code: 'NO_RESULTS' } },
    ],
    [
      'doubts a street without the house',
      '4800 Elm St, Dallas, TX 75201',
      [feature(DALLAS, 'TX', 'street')],
      { result: { confidence: 'low' } },
    ],
    ['finds nothing', '12 Main', [], { error: { code: 'NO_RESULTS' } }],
    ['wants an address', ' Main ', [], { error: { code: 'INVALID_ADDRESS' } }],
  ])('%s', async (_, address, features, expected) => {
    answer(...features)
    expect(await geocodeAddress(address)).toMatchObject(expected)
  })

  it('sends thirty requests a minute and tells how long to wait', async () => {
    const fetched = answer(feature(DALLAS, 'TX'))
    for (let count = 0; count < 30; count++) await geocodeAddress('500 Elm St')
    now += 20_500
    expect((await geocodeAddress('500 Elm St')).error?.message).toBe(
      'Too many geocoding requests. Please wait 40 seconds.',
    )
    now += 40_000
    expect((await geocodeAddress('500 Elm St')).success).toBe(true)
    expect(fetched).toHaveBeenCalledTimes(31)
  })

  it('gives up on a provider that does not answer', async () => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
    vi.spyOn(globalThis, 'fetch').mockReturnValue(new Promise(() => {}))
    const answer = geocodeAddress('500 Elm St')
    await vi.advanceTimersByTimeAsync(10_000)
    vi.useRealTimers()
    expect((await answer).error?.code).toBe('API_ERROR')
  })

  it('tells a cancelled request from a failed one', async () => {
    vi.spyOn(globalThis, 'fetch').mockRejectedValue(new TypeError('Failed to fetch'))
    expect((await geocodeAddress('500 Elm St')).error?.message).toBe('Failed to geocode address. Please try again.')
    expect((await geocodeAddress('500 Elm St', { signal: AbortSignal.abort() })).error?.message).toBe(
      'Request cancelled',
    )
  })
})

test.each([
  ['Dallas, TX 75201', 'TX'],
  ['Dallas, tx', 'TX'],
  ['Dallas, TX, 75201', 'TX'],
  ['12 Hill Rd, Charleston, West Virginia', 'WV'],
  ['500 Washington Ave, Houston, Texas', 'TX'],
  ['500 Washington St, Boston MA 02108', 'MA'],
  ['500 Washington St Boston MA 02108-1234, USA', 'MA'],
  ['1200 Pennsylvania Ave, Denver CO', 'CO'],
  ['12 Hill Rd, Olympia, Washington 98501, United States', 'WA'],
  ['12 Hill Rd, Dallas, Texas, USA', 'TX'],
  ['350 5th Ave, New York', 'NY'],
  ['500 Washington St, Apt 12345', undefined],
  ['740 Washington St, Dorchester', undefined],
  ['40 E Ohio St, Chicago 60611', undefined],
  ['100 5th Ave NE', undefined],
  ['12 Hill Rd', undefined],
])('%s lies in %s', (address, state) => {
  expect(extractStateFromAddress(address)).toBe(state)
})

test.each([
  [{ lat: 34.0522, lng: -118.2437 }, undefined, false],
  [{ lat: 34.0522, lng: -118.2437 }, 'Hollywood Blvd, Los Angeles, CA 90028', true],
  [{ lat: 34.2, lng: -118.2 }, '500 Elm St, Dallas, TX', false],
  [{ lat: 33.83, lng: -118.35 }, '21250 Hawthorne Blvd, Torrance, CA', true],
  [{ lat: 33.83, lng: -118.35 }, '21250 Hawthorne Blvd, Torrance CA 90503', true],
  [{ lat: 33.83, lng: -118.35 }, '21250 Hawthorne Blvd, Torrance, California', true],
  [{ lat: 0, lng: 0 }, undefined, false],
  [null, undefined, false],
  [{ lat: 37.8, lng: -122.27 }, undefined, true],
])('%o for %s may centre a map: %s', (point, address, isValid) => {
  expect(isValidLocation(point, address)).toBe(isValid)
})

test.each([
  [61.2, -149.9, 'Anchorage, AK', undefined],
  [34.02, -118.4, '9770 Washington Blvd, Culver City', undefined],
  [51.5, -0.12, 'London', 'Coordinates are outside the United States'],
  [34.05, -118.25, 'Dallas, TX', 'Coordinates are in Los Angeles but address is in Texas'],
])('%d, %d for %s: %s', (lat, lng, address, reason) => {
  expect(validateCoordinatesForAddress(lat, lng, address)).toEqual({ valid: !reason, ...(reason && { reason }) })
})
