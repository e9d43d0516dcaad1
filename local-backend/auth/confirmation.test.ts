import { expect, test, vi } from 'vitest'
import { backend, DEMO_PASSWORD, DEMO_PEOPLE, signedInClient } from '../../src/testing/backend'
import { readMailLink } from '../../src/utils/mailLink'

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
  const page = await pressMailLink(mail)
  expect(page.headers.get('location')).toBe('http://localhost:5173/login')
  expect((await auth.signInWithPassword(account)).error).toBeNull()

  const known = await auth.signUp({ email: DEMO_PEOPLE.admin, password: DEMO_PASSWORD })
  expect(known).toMatchObject({ error: null, data: { session: null, user: { identities: [] } } })
})

test('whoever registers an invited address first gets into no agency with that password', async () => {
  const client = await signedInClient(null)
  const email = 'invited@demo.test'
  const early = { email, password: 'early-Password-1' }
  await client.auth.signUp(early)
  await backend.sql("update auth.users set created_at = now() - interval '1 day' where email = $1", [email])
  await backend.sql(
    `insert into invitations (organization_id, email, name, role, token)
     select organization_id, $1, 'Invited', 'ADMIN', $1 from profiles where email = $2`,
    [email, DEMO_PEOPLE.admin],
  )

  const { data } = await client.auth.signUp({ email, password: DEMO_PASSWORD })
  const [mail] = await backend.sql<{ text: string }>(
    "select payload->>'text' as text from outbox order by id desc limit 1",
  )
  await pressMailLink(mail)
  expect((await client.auth.signInWithPassword(early)).error).toMatchObject({ code: 'invalid_credentials' })
  const accepted = await client.rpc('accept_invitation', { p_token: email, p_user_id: data.user?.id })
  expect(accepted.error).toMatchObject({ code: '42501' })
})

function pressMailLink(mail: { text: string } | undefined): Promise<Response> {
  const { search } = new URL(String(mail?.text.match(/http\S+/)?.[0]))
  return fetch(String(readMailLink(search, backend.url)?.url), { redirect: 'manual' })
}
