import { expect, it } from 'vitest'
import type { Site } from '../../../types/site'
import { putNearFirst } from './siteOrder'

it('puts the sites around the officer before the others, the nearest first', () => {
  const sites = [
    ['Airport', 37.9],
    ['Harbor', 37.809],
    ['Tower', 37.801],
    ['Yard', 0],
  ].map(([name, lat]) => ({ name, location: { lat, lng: -122.3 } }) as Site)
  const names = (position: { lat: number; lng: number } | null) => putNearFirst(sites, position).map(({ name }) => name)
  expect(names({ lat: 37.8, lng: -122.3 })).toEqual(['Tower', 'Harbor', 'Airport', 'Yard'])
  expect(names(null)).toEqual(['Airport', 'Harbor', 'Tower', 'Yard'])
})
