import { expect, test } from 'vitest'
import { isIgnorableNetworkError } from './networkErrors'

test.each([
  [new TypeError('Failed to fetch'), true],
  [new Error('Load failed'), true],
  ['NETWORKERROR when attempting to fetch resource', true],
  [new Error('A network error happened'), false],
  [{ message: 'Failed to fetch' }, false],
  [null, false],
])('%s is ignorable: %s', (value, expected) => {
  expect(isIgnorableNetworkError(value)).toBe(expected)
})
