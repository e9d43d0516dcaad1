/*
 * Takes one deletion of an agency through its failures and then to its end: no session, an
 * officer, a backend that refuses, a cut line, and last a lost answer. The order matters, because
 * the last call removes the account that the earlier steps need.
 */
import { expect, it } from 'vitest'
import { interceptRequests, signIn, trackRequests } from '../testing/backend'
import { findPerson } from '../testing/rows'
import { isAnswerMissing, isIgnorableNetworkError } from '../utils/networkErrors'
import { requireBackendClient } from './backendClient'
import { deleteOrganization } from './organizationService'

it('an administrator deletes the agency; failures come in words for the person', async () => {
  const admin = await findPerson('admin')
  const requests = await trackRequests(() =>
    expect(deleteOrganization(admin.id)).rejects.toThrow('No active session. Please sign in again.'),
  )
  // The session is checked before the function is invoked, so nothing may have left the device.
  expect(requests).toEqual([])

  await signIn('officer')
  await expect(deleteOrganization((await findPerson('officer')).id)).rejects.toThrow('Only administrators may do this.')

  await signIn('admin')
  interceptRequests(({ url }) =>
    url.pathname.includes('/functions/') ? Response.json({ error: 'Down for repair' }, { status: 503 }) : undefined,
  )
  await expect(deleteOrganization(admin.id)).rejects.toThrow('Down for repair')
  interceptRequests(({ url }) => (url.pathname.includes('/functions/') ? 'cut' : undefined))
  await expect(deleteOrganization(admin.id)).rejects.toSatisfy(isIgnorableNetworkError)
  interceptRequests(() => 'cut')
  await expect(deleteOrganization(admin.id)).rejects.toSatisfy(isAnswerMissing)

  // Cuts only the first call to the function. The success expected below therefore has to come
  // from the repeat in `retryChange`.
  let isLost = false
  interceptRequests(({ url }) => {
    if (isLost || !url.pathname.includes('/functions/')) return undefined
    isLost = true
    return 'cut-after'
  })
  expect(await deleteOrganization(admin.id)).toEqual({ success: true })
  expect((await requireBackendClient().auth.getUser()).data.user).toBeNull()
})
