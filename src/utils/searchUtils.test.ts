import { expect, it } from 'vitest'
import type { User } from '../types/user'
import { searchByFields, searchPersonnel } from './searchUtils'

const records = [
  { id: 'a', size: 42, tags: ['Gate', 'Night'], owner: { name: 'Kim' } },
  { id: 'b', size: null, isIndoor: true },
]

it.each([
  ['42', ['size'], ['a']],
  ['gate,NIGHT', ['tags'], ['a']],
  [' kim ', ['id', 'owner.name'], ['a']],
  ['true', ['isIndoor'], ['b']],
  ['null', ['size', 'missing.field'], []],
])('finds "%s" in %s', (text, fields, ids) => {
  expect(searchByFields(records, text, fields).map(({ id }) => id)).toEqual(ids)
})

it.each(['5105550121', '510-555-0121', '+1 510 555 0121', '555 0121'])(
  'finds a phone number typed as "%s"',
  (typed) => {
    const clients = [{ phone: '(510) 555-0121' }, { phone: '+1 510 555 0121' }]
    expect(searchByFields([...clients, { phone: '(510) 555-0122' }], typed, ['phone'])).toEqual(clients)
  },
)

it('gives the very list back for a blank text', () => {
  expect(searchByFields(records, '  ', ['id'])).toBe(records)
})

it('finds the officer whose number has rung the office', () => {
  const people = ['(510) 555-0121', '(510) 555-0122'].map((phone) => ({ id: phone.slice(-1), name: 'Kim', phone }))
  expect(searchPersonnel(people as User[], '+1 510 555 0122')).toEqual([people[1]])
})

it('finds officers by their card, whatever the case', () => {
  const [withCard, without] = [
    { id: '1', name: 'Kim', role: 'GUARD', guardCard: { number: 'GX-77' } } as User,
    { id: '2', name: 'Lee', role: 'GUARD' } as User,
  ]
  expect(searchPersonnel([without, withCard], 'gx-7')).toEqual([withCard])
})
