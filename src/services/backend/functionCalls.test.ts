import { beforeAll, expect, it } from 'vitest'
import { interceptRequests, signIn } from '../../testing/backend'
import { isAuthError } from '../../utils/errors'
import { invokeFunction } from './functionCalls'

beforeAll(() => signIn('officer'))

it.each([
  ['no leave', { status: 403 }, 'refused', 1],
  ['a refusal with its own words', { status: 200 }, 'refused', 1],
  ['a session that stays refused', { status: 401 }, 'signedOut', 2],
  ['a broken server', { status: 500 }, 'busy', 1],
])('tells %s by its kind', async (_, init, kind, asked) => {
  let count = 0
  interceptRequests(({ url }) => {
    if (!url.pathname.startsWith('/functions/')) return undefined
    count++
    return Response.json({ error: 'Invalid invitation token' }, init)
  })
  const failure = await invokeFunction('end-shift', {}).catch((error) => error)
  expect(failure).toMatchObject({ message: 'Invalid invitation token', kind })
  expect([isAuthError(failure), count]).toEqual([kind === 'signedOut', asked])
})
