import { expect, it } from 'vitest'
import { backend, signIn } from '../../testing/backend'
import { requireSignedInUser } from './deviceSession'

it('asks the backend whether the session still holds', async () => {
  const user = await signIn('officer')
  await requireSignedInUser()
  await backend.sql('delete from auth.sessions where user_id = $1', [user.id])
  await expect(requireSignedInUser()).rejects.toThrow('No active session. Please sign in again.')
})
