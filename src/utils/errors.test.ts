import { expect, it } from 'vitest'
import { createSessionMissingError, getErrorMessage, isAuthError, NetworkError, toErrorObject } from './errors'

it.each([
  ['a session-missing error', createSessionMissingError(), true],
  ['a status alone', { status: 403 }, true],
  ['plain text', 'JWT expired', true],
  ['a hint of the backend', { code: 'PGRST301', message: 'No suitable key', hint: 'Refresh token revoked' }, true],
  ['a push token', new Error('Invalid push token'), true],
  ['nothing', undefined, false],
  ['a status written as text', { status: '401', message: 'Refused' }, false],
  ['an error page read as JSON', new SyntaxError('Unexpected token \'<\', "<!DOCTYPE "... is not valid JSON'), false],
  [
    'a malformed value',
    { code: '22P02', message: 'invalid input syntax for type json', details: 'Token "x" is invalid.' },
    false,
  ],
  ['a dropped connection', new NetworkError(), false],
])('recognises whether %s means signing in again', (_, error, expected) => {
  expect(isAuthError(error)).toBe(expected)
})

it.each([
  [new Error(''), ''],
  [{ message: 'Row refused' }, 'Row refused'],
  ['Plain text', 'Plain text'],
  [{ message: 7 }, 'An unexpected error occurred'],
  [null, 'An unexpected error occurred'],
])('reads the message of %o', (error, message) => {
  expect(getErrorMessage(error)).toBe(message)
})

it('reads error fields from whatever was thrown', () => {
  expect([toErrorObject('lost'), toErrorObject(0), toErrorObject(null)]).toEqual([{ message: 'lost' }, {}, {}])
})
