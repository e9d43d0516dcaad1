import { expect, it } from 'vitest'
import { searchByFields } from './searchUtils'

it.each([
  ['O’Neil', "Zoë O'Neil"],
  ["o'neil", 'Zoë O’Neil'],
  ['macy’s ', "Macy's"],
])('finds "%s" however its apostrophe was typed', (typed, name) => {
  expect(searchByFields([{ name }], typed, ['name'])).toHaveLength(1)
})
