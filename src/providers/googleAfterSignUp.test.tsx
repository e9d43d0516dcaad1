import { waitFor } from '@testing-library/react'
import { expect, it } from 'vitest'
import { backend, DEMO_PASSWORD, signedInClient } from '../testing/backend'
import { openSignIn } from '../testing/openSignIn'
import { returnFromGoogle } from '../testing/returnFromGoogle'

it('asks nobody for a new password who comes by Google, since no mail to confirm the address has arrived', async () => {
  const email = 'founder@new.test'
  const { auth } = await signedInClient(null)
  const data = { name: 'Ana Ruiz', agency_name: 'Nightwatch' }
  await auth.signUp({ email, password: DEMO_PASSWORD, options: { data } })
  // Signed up again after two minutes, for another mail.
  await backend.sql(
    `update auth.users set email_confirmed_at = null, created_at = now() - interval '2 minutes', confirmation_sent_at = now()
     where email = $1`,
    [email],
  )
  await returnFromGoogle(email)

  await openSignIn()
  await waitFor(() => expect(window.location.pathname).toBe('/dashboard'), { timeout: 10_000 })
})
