import { createClient, type SupabaseClient } from '@supabase/supabase-js'
import { expect, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import { backend, DEMO_PASSWORD, DEMO_PEOPLE, signedInClient } from '../../src/testing/backend'
import { readMailLink } from '../../src/utils/mailLink'

test('sign-up opens a session; a second one, a short password and a wrong password are refused', async () => {
  const client = createBrowser()
  const email = 'New.Person@demo.test'
  const { data } = await client.auth.signUp({ email, password: DEMO_PASSWORD, options: { data: { name: 'New' } } })
  expect(data.session?.access_token).toBeTruthy()
  expect(data.user).toMatchObject({ email: 'new.person@demo.test', user_metadata: { name: 'New' } })

  const again = await client.auth.signUp({ email, password: DEMO_PASSWORD })
  expect(again.error).toMatchObject({ status: 422, code: 'user_already_exists', message: 'User already registered' })
  const short = await client.auth.signUp({ email: 'short@demo.test', password: 'short' })
  expect(short.error).toMatchObject({ code: 'weak_password' })
  const wrong = await client.auth.signInWithPassword({ email, password: 'wrong-Password-1' })
  expect(wrong.error).toMatchObject({
    status: 400,
    code: 'invalid_credentials',
    message: 'Invalid login credentials',
  })
})

test('refresh tokens work once, also for two tabs or after a lost answer; a stolen one ends the session', async () => {
  const client = await signedInClient('officer')
  const { data } = await client.auth.getSession()
  const spent = String(data.session?.refresh_token)
  const [first, second] = await Promise.all([refresh(spent), refresh(spent)])
  expect(first.refresh_token).not.toBe(spent)
  expect(second.refresh_token).toBe(first.refresh_token)

  await backend.sql("update auth.refresh_tokens set spent_at = now() - interval '1 minute' where token = $1", [spent])
  expect((await refresh(spent)).refresh_token).toBe(first.refresh_token)
  const next = await refresh(first.refresh_token)
  expect(await refresh(spent)).toMatchObject({ error_code: 'refresh_token_already_used' })
  expect(await refresh(next.refresh_token)).toMatchObject({ error_code: 'refresh_token_not_found' })
})

test('a session removed from the database ends the sign-in', async () => {
  const client = await signedInClient('officer')
  const { data } = await client.auth.getSession()
  await backend.sql('delete from auth.sessions where user_id = $1', [data.session?.user.id])
  expect((await client.auth.refreshSession()).error).toMatchObject({ code: 'refresh_token_not_found' })
  expect((await client.auth.getUser()).error?.name).toBe('AuthSessionMissingError')
  expect((await client.auth.getSession()).data.session).toBeNull()
})

test('signing out the others leaves the own session', async () => {
  const [own, other] = await Promise.all([signedInClient('otherOfficer'), signedInClient('otherOfficer')])
  await own.auth.signOut({ scope: 'others' })
  expect((await own.auth.getUser()).error).toBeNull()
  expect((await other.auth.getUser()).error).not.toBeNull()
})

test('a forgotten password is replaced through the link in the mail, in the asking browser only', async () => {
  const email = DEMO_PEOPLE.otherAdmin
  const browser = createBrowser()
  const events = vi.fn()
  browser.auth.onAuthStateChange((event) => events(event))
  expect((await browser.auth.resetPasswordForEmail('nobody@demo.test')).error).toBeNull()
  await browser.auth.resetPasswordForEmail(email, { redirectTo: 'http://localhost:5173/login' })

  const link = await readMailedLink(email)
  const page = await follow(link)
  expect(page.origin + page.pathname).toBe('http://localhost:5173/login')
  const code = String(page.searchParams.get('code'))
  const stranger = createBrowser()
  await stranger.auth.resetPasswordForEmail(email)
  expect((await stranger.auth.exchangeCodeForSession(code)).error).toMatchObject({ code: 'bad_code_verifier' })

  expect((await browser.auth.exchangeCodeForSession(code)).error).toBeNull()
  expect(events).toHaveBeenCalledWith('PASSWORD_RECOVERY')
  expect((await browser.auth.updateUser({ password: DEMO_PASSWORD })).error).toMatchObject({ code: 'same_password' })
  expect((await browser.auth.updateUser({ password: 'next-Password-2' })).error).toBeNull()
  expect((await stranger.auth.signInWithPassword({ email, password: DEMO_PASSWORD })).error).not.toBeNull()
  expect((await stranger.auth.signInWithPassword({ email, password: 'next-Password-2' })).error).toBeNull()
  expect((await follow(link)).searchParams.get('error_code')).toBe('otp_expired')
})

test('a link that a mail scanner has opened still works for its reader', async () => {
  const browser = createBrowser()
  const email = DEMO_PEOPLE.operator
  await browser.auth.resetPasswordForEmail(email, { redirectTo: 'http://localhost:5173/login' })
  const [mail] = await backend.sql<{ payload: { text: string } }>('select payload from outbox order by id desc limit 1')
  const link = String(mail?.payload.text.match(/https?:\S+/)?.[0])
  // The app's own page is not there.
  await fetch(link, { redirect: 'manual' }).catch(() => null)
  const page = await follow(readMailLink(new URL(link).search, backend.url)?.url ?? link)
  expect((await browser.auth.exchangeCodeForSession(String(page.searchParams.get('code')))).error).toBeNull()
})

test('Google signs a test account in and returns with a code', async () => {
  const browser = createBrowser()
  const { data } = await browser.auth.signInWithOAuth({
    provider: 'google',
    options: { skipBrowserRedirect: true, redirectTo: 'dad.iverarazororu.ror://callback' },
  })
  const page = await follow(String(data.url))
  expect(page.href).toMatch(/^dad\.iverarazororu\.ror:\/\/callback\?code=/)
  const signedIn = await browser.auth.exchangeCodeForSession(String(page.searchParams.get('code')))
  expect(signedIn.data.user?.app_metadata.provider).toBe('google')
})

test('only the service key manages accounts', async () => {
  const officer = await signedInClient('officer')
  const { data } = await officer.auth.getUser()
  const id = String(data.user?.id)
  expect((await officer.auth.admin.deleteUser(id)).error).toMatchObject({ status: 403 })

  const service = createClient(backend.url, backend.serviceKey, { realtime: { transport: WebSocket as never } })
  expect((await service.auth.admin.getUserById(id)).data.user?.email).toBe(DEMO_PEOPLE.officer)
  const created = await createBrowser().auth.signUp({ email: 'leaving@demo.test', password: DEMO_PASSWORD })
  expect((await service.auth.admin.deleteUser(String(created.data.user?.id))).error).toBeNull()
  const { data: page } = await service.auth.admin.listUsers()
  expect(page.users.map((user) => user.email)).not.toContain('leaving@demo.test')
})

/** A client with a memory of its own, as the app has it. */
function createBrowser(): SupabaseClient {
  const memory = new Map<string, string>()
  const storage = {
    getItem: (key: string) => memory.get(key) ?? null,
    setItem: (key: string, value: string) => void memory.set(key, value),
    removeItem: (key: string) => void memory.delete(key),
  }
  return createClient(backend.url, backend.anonKey, {
    auth: { flowType: 'pkce', storage, autoRefreshToken: false, storageKey: crypto.randomUUID() },
    realtime: { transport: WebSocket as never },
  })
}

async function refresh(token: string): Promise<{ refresh_token: string }> {
  const response = await fetch(`${backend.url}/auth/v1/token?grant_type=refresh_token`, {
    method: 'POST',
    headers: { apikey: backend.anonKey, 'content-type': 'application/json' },
    body: JSON.stringify({ refresh_token: token }),
  })
  return (await response.json()) as { refresh_token: string }
}

async function readMailedLink(email: string): Promise<string> {
  const [mail] = await backend.sql<{ payload: { text: string } }>(
    "select payload from outbox where payload->'to' ? $1 order by id desc limit 1",
    [email],
  )
  const link = String(mail?.payload.text.match(/https?:\S+/)?.[0])
  return String(readMailLink(new URL(link).search, backend.url)?.url)
}

async function follow(link: string): Promise<URL> {
  const response = await fetch(link, { redirect: 'manual' })
  return new URL(String(response.headers.get('location')))
}
