import { expect, test, vi } from 'vitest'
import { backend, DEMO_PASSWORD, DEMO_PEOPLE, signedInClient } from '../../src/testing/backend'

vi.hoisted(() => vi.stubEnv('TEST_BACKEND_SETTINGS', '{"AUTH_CONFIRM_EMAIL":"1"}'))

test('a new account opens once its address is confirmed; known addresses stay secret', async () => {
  const { auth } = await signedInClient(null)
  const account = { email: 'waiting@demo.test', password: DEMO_PASSWORD }
  const { data } = await auth.signUp(account)
  expect(data).toMatchObject({ session: null, user: { identities: [{ provider: 'email' }] } })
  expect((await auth.signInWithPassword(account)).error).toMatchObject({
    status: 400,
    code: 'email_not_confirmed',
    message: 'Email not confirmed',
  })

  const [mail] = await backend.sql<{ text: string }>("select payload->>'text' as text from outbox")
  const page = await fetch(String(mail?.text.match(/http\S+/)?.[0]), { redirect: 'manual' })
  expect(page.headers.get('location')).toBe('http://localhost:5173/login')
  expect((await auth.signInWithPassword(account)).error).toBeNull()

  const known = await auth.signUp({ email: DEMO_PEOPLE.admin, password: DEMO_PASSWORD })
  expect(known).toMatchObject({ error: null, data: { session: null, user: { identities: [] } } })
})
