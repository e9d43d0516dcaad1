import { cleanup, configure, fireEvent, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { requestPasswordReset } from '../services/authService'
import { backend, DEMO_PEOPLE } from '../testing/backend'
import { openSignIn } from '../testing/openSignIn'

configure({ asyncUtilTimeout: 10_000 })
afterEach(cleanup)

it.each(['http://localhost:5173/login', 'dad.iverarazororu.ror://callback'])(
  'a link for a new password opens a quarter of an hour after it was asked for from %s',
  async (returnTo) => {
    await requestPasswordReset(DEMO_PEOPLE.officer)
    await backend.sql("update auth.one_time_codes set created_at = now() - interval '15 minutes'")
    const [mail] = await backend.sql<{ text: string }>(
      "select payload->>'text' as text from outbox order by id desc limit 1",
    )
    const link = new URL(String(mail?.text.match(/http\S+/)?.[0]))
    link.searchParams.set('redirect_to', returnTo)
    window.history.replaceState(null, '', link.pathname + link.search)
    vi.spyOn(console, 'error').mockImplementation(() => {})
    await openSignIn()
    fireEvent.click(await screen.findByRole('button', { name: 'Continue' }))
    expect(await screen.findByRole('heading', { name: 'Set New Password' })).toBeTruthy()
    expect(window.location.search).toBe('')
  },
)
