import { expect, it } from 'vitest'
import { nameSitesApart } from './siteNames'

it('adds the client where two sites have one name', () => {
  const sites = [
    { name: 'Main Gate', clientName: 'Mill' },
    { name: 'Quay', clientName: 'Mill' },
    { name: 'Main Gate', clientName: 'Harbor' },
    { name: 'Main Gate', clientName: '' },
  ]
  expect(nameSitesApart(sites).map(({ name }) => name)).toEqual([
    'Main Gate, Mill',
    'Quay',
    'Main Gate, Harbor',
    'Main Gate',
  ])
})
