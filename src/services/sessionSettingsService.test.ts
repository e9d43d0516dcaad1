/*
 * Checks how an organisation's session policy is read, completed with defaults, validated and
 * saved, and reads the stored record back with SQL. Each test starts with no stored policy;
 * failures of the backend are staged by intercepting requests.
 */
import { beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { backend, interceptRequests, signIn } from '../testing/backend'
import { findPerson, readRow } from '../testing/rows'
import { getSessionSettings, readSessionSettings, updateSessionSettings } from './sessionSettingsService'

const DEFAULTS = {
  sessionTimeoutMinutes: 480,
  idleTimeoutMinutes: 60,
  maxSessionsPerUser: 5,
  requireLogoutOnClose: false,
}

let admin: { id: string; organizationId: string }

beforeAll(async () => {
  admin = await findPerson('admin')
  await signIn('admin')
})

beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // Returned so that the hook waits until the policy is cleared.
  return store(null)
})

const store = (settings: object | null) =>
  backend.sql('update organizations set session_settings = $1 where id = $2', [
    settings && JSON.stringify(settings),
    admin.organizationId,
  ])
const readStored = () =>
  readRow<{ session_settings: object }>('select session_settings from organizations where id = $1', [
    admin.organizationId,
  ])

it('writes the whole policy and records the change', async () => {
  // Neither value is taken over: a timeout of 0 reads as 480, and the limit under the older key
  // reads as 5.
  await store({ session_timeout_minutes: 0, maxSessionsPerUser: 2 })
  expect(await getSessionSettings(admin.organizationId)).toEqual(DEFAULTS)
  await updateSessionSettings(admin.organizationId, { idleTimeoutMinutes: 30 }, admin.id)
  // Only the idle timeout was given, yet all four fields are written and the older key is gone.
  expect(await readStored()).toEqual({
    session_settings: {
      session_timeout_minutes: 480,
      idle_timeout_minutes: 30,
      max_sessions_per_user: 5,
      require_logout_on_close: false,
    },
  })
  await vi.waitFor(async () =>
    expect(await readRow("select changes from audit_logs where resource_type = 'session_settings'")).toEqual({
      changes: { sessionTimeoutMinutes: { old: 480, new: 480 }, idleTimeoutMinutes: { old: 60, new: 30 } },
    }),
  )
})

// 10,081 minutes are a week and one minute, 1441 a day and one minute.
it.each([
  { sessionTimeoutMinutes: 29 },
  { sessionTimeoutMinutes: 10_081 },
  { idleTimeoutMinutes: 4 },
  { idleTimeoutMinutes: 1441 },
  { maxSessionsPerUser: 0 },
  { maxSessionsPerUser: 21 },
  { maxSessionsPerUser: 2.5 },
])('refuses %o', async (changes) => {
  await expect(updateSessionSettings(admin.organizationId, changes, admin.id)).rejects.toThrow('must be')
  expect(await readStored()).toEqual({ session_settings: null })
})

it('keeps what is stored when it cannot be read, and does not claim a refused save', async () => {
  await store({ session_timeout_minutes: 600 })
  // Writes would still get through. If updateSessionSettings filled in defaults after the failed
  // read, it would replace the stored 600 with 480.
  interceptRequests(({ method }) =>
    method === 'GET' ? Response.json({ message: 'Out of order' }, { status: 500 }) : undefined,
  )
  expect(await getSessionSettings(admin.organizationId)).toEqual(DEFAULTS)
  await expect(readSessionSettings(admin.organizationId)).rejects.toThrow('Out of')
  await expect(updateSessionSettings(admin.organizationId, { maxSessionsPerUser: 3 }, admin.id)).rejects.toThrow(
    'Out of',
  )
  // Lifted before the last step, so that the refusal there comes from the backend itself.
  interceptRequests(null)
  expect(await readStored()).toEqual({ session_settings: { session_timeout_minutes: 600 } })

  const stranger = await findPerson('otherAdmin')
  await expect(updateSessionSettings(stranger.organizationId, {}, admin.id)).rejects.toThrow('Nothing was changed')
})

it('records a change whose answer was lost', async () => {
  let writes = 0
  // Only the first write loses its answer; the counter lets later attempts through.
  interceptRequests(({ method }) => (method === 'PATCH' && writes++ === 0 ? 'cut-after' : undefined))
  await updateSessionSettings(admin.organizationId, { idleTimeoutMinutes: 77 }, admin.id)
  // The value 77 occurs in no other test, so an entry left by one of them cannot match.
  const findEntry = () => readRow("select id from audit_logs where changes -> 'idleTimeoutMinutes' ->> 'new' = '77'")
  await vi.waitFor(findEntry)
})
