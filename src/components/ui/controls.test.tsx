import { expect, it } from 'vitest'
import { initialsOf } from './Avatar'
import { pageWindow } from './pageWindow'
import { readOptions } from './selectOptions'

it.each([
  ['  dana   maria whitfield ', 'DW'],
  ['okafor', 'OK'],
  ['x', 'X'],
  ['   ', '?'],
  [undefined, '?'],
])('takes the initials of %o', (name, initials) => {
  expect(initialsOf(name)).toBe(initials)
})

it.each([
  [3, 5, '1 2 3 4 5'],
  [3, 6, '1 2 3 4 ... 6'],
  [4, 6, '1 ... 3 4 5 6'],
  [5, 10, '1 ... 4 5 6 ... 10'],
])('names the pages around page %i of %i', (current, total, expected) => {
  const shown = pageWindow(current, total).map((page) => (typeof page === 'string' ? '...' : page))
  expect(shown.join(' ')).toBe(expected)
})

it('reads options from elements', () => {
  const options = readOptions([
    <option key="a" value="a">
      Every {30} minutes
    </option>,
    <option key="b" value="b" disabled />,
    'no option',
  ])
  expect(options).toEqual([
    { value: 'a', label: 'Every 30 minutes', disabled: undefined },
    { value: 'b', label: '', disabled: true },
  ])
})
