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

it('adds the street where one client has two sites of one name', () => {
  const sites = [
    { name: 'Parking Garage', clientName: 'Mercy', address: '12 Main Street, Mesa, AZ' },
    { name: 'Parking Garage', clientName: 'Mercy', address: '900 Oak Avenue, Tempe, AZ' },
    { name: 'Parking Garage', clientName: 'Harbor', address: '1 Quay, Mesa, AZ' },
  ]
  expect(nameSitesApart(sites).map(({ name }) => name)).toEqual([
    'Parking Garage, Mercy, 12 Main Street',
    'Parking Garage, Mercy, 900 Oak Avenue',
    'Parking Garage, Harbor',
  ])
})
