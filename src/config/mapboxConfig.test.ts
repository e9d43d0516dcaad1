import { expect, it } from 'vitest'
import { MAP_ACCESS_TOKEN, staticMapUrl } from './mapboxConfig'

const ADDRESS = 'https://api.mapbox.com/styles/v1/mapbox'
const QUERY = `?access_token=${MAP_ACCESS_TOKEN}`

it.each([
  [51.5, -0.12, {}, 'streets-v12/static/pin-l-marker+06b6d4(-0.12,51.5)/-0.12,51.5,15/800x450@2x'],
  [0, 0, { scale: 1 }, 'streets-v12/static/pin-l-marker+06b6d4(0,0)/0,0,15/800x450'],
  [
    1.25,
    2,
    { styleId: 'dark-v11', pinColor: 'dc2626', zoom: 12.5, width: 300, height: 200, scale: 3 },
    'dark-v11/static/pin-l-marker+dc2626(2,1.25)/2,1.25,12.5/300x200@3x',
  ],
])('pictures the map around %d, %d', (lat, lng, options, path) => {
  expect(staticMapUrl(lat, lng, options)).toBe(`${ADDRESS}/${path}${QUERY}`)
})

it('has no picture of a place that is none', () => {
  expect(staticMapUrl(Number.NaN, 0)).toBeNull()
  expect(staticMapUrl(0, Number.POSITIVE_INFINITY)).toBeNull()
})
