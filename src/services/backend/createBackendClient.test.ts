import { AuthRetryableFetchError } from '@supabase/auth-js'
import { expect, it, vi } from 'vitest'
import { backend, interceptRequests, signIn } from '../../testing/backend'
import { playTime } from '../../testing/playedClock'
import { requireBackendClient } from '../backendClient'
import { createBackendClient } from './createBackendClient'
import { liveClient } from './liveClient'

const openTab = () => createBackendClient(backend.url, backend.anonKey, { autoRefreshToken: false })

/** As after a sleep. */
function endToken(): void {
  const key = Object.keys(localStorage).find((name) => name.endsWith('-auth-token')) ?? ''
  const session = JSON.parse(localStorage.getItem(key) ?? '')
  localStorage.setItem(key, JSON.stringify({ ...session, expires_at: Math.floor(Date.now() / 1000) - 60 }))
}

it('knows its person in every tab, although all of them renew the session at once', async () => {
  await signIn('admin')
  const tabs = [openTab(), openTab(), openTab()]
  endToken()
  const answers = await Promise.all(tabs.map((tab) => tab.from('sites').select('id')))
  for (const { data } of answers) expect(data?.length).toBeGreaterThan(0)
})

it('asks nothing as nobody while the line is dead, and renews the session soon after', async () => {
  await signIn('admin')
  const phone = openTab()
  endToken()
  interceptRequests(({ url }) => {
    if (!url.pathname.endsWith('/token')) return
    // So long the library tries.
    playTime(Date.now() + 31_000)
    return 'cut'
  })
  expect(await phone.from('sites').select('id').retry(false)).toMatchObject({ status: 0, data: null })
  interceptRequests(null)
  await backend.playTime(Date.now() + 11_000)
  expect((await phone.from('sites').select('id')).data).toContainEqual({ id: expect.any(String) })
})

it('keeps the token of the live lists while the session cannot be renewed', async () => {
  await signIn('admin')
  await liveClient?.setAuth()
  const token = liveClient?.accessTokenValue
  expect(token).not.toBe(backend.anonKey)
  const error = new AuthRetryableFetchError('No connection', 0)
  vi.spyOn(requireBackendClient().auth, 'getSession').mockResolvedValueOnce({ data: { session: null }, error })
  await liveClient?.setAuth()
  expect(liveClient?.accessTokenValue).toBe(token)
})
