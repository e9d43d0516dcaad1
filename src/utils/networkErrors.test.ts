import { expect, test } from 'vitest'
import { isIgnorableNetworkError, isNetworkError, isPassingFailure } from './networkErrors'
import { TimeoutError } from './withTimeout'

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

test.each([
  { error: { message: 'TypeError: Failed to fetch' }, isNetwork: true, isPassing: true },
  { error: { message: 'net::ERR_CONNECTION_RESET' }, isNetwork: true, isPassing: true },
  { error: new Error('Failed to send a request to the Edge Function'), isNetwork: true, isPassing: true },
  { error: { message: 'TypeError: Load failed', status: 0 }, isNetwork: true, isPassing: true },
  { error: new TypeError('x is undefined'), isNetwork: false, isPassing: false },
  { error: { message: 'JWT expired', code: 'PGRST301', status: 401 }, isNetwork: true, isPassing: false },
  { error: { message: 'JWT expired', code: 'PGRST303', status: 401 }, isNetwork: true, isPassing: false },
  { error: { message: 'Too many requests', status: 429 }, isNetwork: false, isPassing: true },
  { error: { message: 'Unavailable', status: 503 }, isNetwork: false, isPassing: true },
  { error: new Error('Failed to save', { cause: { status: 503 } }), isNetwork: false, isPassing: true },
  { error: new TimeoutError('Whatever it says'), isNetwork: true, isPassing: true },
  { error: new Error('Sync timeout: CHAT'), isNetwork: false, isPassing: true },
  { error: { message: 'Bad request', status: 400 }, isNetwork: false, isPassing: false },
  { error: 'Failed to fetch', isNetwork: false, isPassing: true },
])('$error: lost connection $isNetwork, passing $isPassing', ({ error, isNetwork, isPassing }) => {
  expect(isNetworkError(error)).toBe(isNetwork)
  expect(isPassingFailure(error)).toBe(isPassing)
})
