import type { SupabaseClient } from '@supabase/supabase-js'
import { beforeAll, describe, expect, it, vi } from 'vitest'
import {
  backend,
  DEMO_PASSWORD,
  holdAnswers,
  interceptRequests,
  signedInClient,
  signIn,
  trackRequests,
} from '../testing/backend'
import { postFunction, readMails } from '../testing/functions'
import { findPerson, readRow } from '../testing/rows'
import { requireBackendClient } from './backendClient'
import {
  acceptExistingUserInvite,
  clearInvitations,
  getInvitationHistory,
  getPendingInvitations,
  resendInvitation,
  revokeInvitation,
  validateInvite,
} from './inviteService'

const DAY_MS = 86_400_000

let admin: { id: string; organizationId: string }
let adminClient: SupabaseClient

beforeAll(async () => {
  admin = await findPerson('admin')
  adminClient = await signedInClient('admin')
})

/** An invitation as the database keeps it; resolves to its id and token. */
function addInvitation(values: { email?: string; status?: string; age?: string; term?: string } = {}) {
  const { email = 'invited@demo.test', status = 'pending', age = '0 days', term = '7 days' } = values
  return readRow<{ id: string; token: string }>(
    `insert into invitations (organization_id, email, name, status, created_at, expires_at)
     values ($1, $2, 'Invited', $3, now() - $4::interval, now() - $4::interval + $5::interval) returning id, token`,
    [admin.organizationId, email, status, age, term],
  )
}

const invite = (body: object, caller: SupabaseClient | string = adminClient) =>
  postFunction('send-invite-email', { to: 'kim@demo.test', name: 'Kim', role: 'GUARD', ...body }, caller)

it('leads from the mail to membership', async () => {
  const sent = await invite({ to: ' Ada@Demo.test', name: 'Ada <b>', organizationId: admin.organizationId })
  expect(sent).toEqual({ status: 200, body: { messageId: expect.any(String) } })
  const [mail] = await readMails()
  expect(mail?.to).toEqual(['ada@demo.test'])
  expect(mail?.html).toContain('Ada &lt;b&gt;')
  expect(mail?.text).toContain('Ada <b>')
  expect(mail?.text).toMatch(/until \w+ \d+, \d+ at \d+:\d+ [AP]M UTC/)
  const token = /accept-invite\?token=(\w+)"/.exec(mail?.html ?? '')?.[1] ?? ''

  const validation = await validateInvite(` ${token} `)
  expect(validation).toMatchObject({ valid: true, invitation: { email: 'ada@demo.test', role: 'GUARD' } })

  const { data } = await requireBackendClient().auth.signUp({ email: 'ada@demo.test', password: DEMO_PASSWORD })
  const userId = data.user?.id ?? ''
  expect(await acceptExistingUserInvite(token, admin.id)).toMatchObject({ accepted: false })
  expect(await acceptExistingUserInvite(token, userId)).toEqual({
    accepted: true,
    organization_id: admin.organizationId,
    role: 'GUARD',
  })
  expect(await readRow('select organization_id, role, owner_id from profiles where id = $1', [userId])).toEqual({
    organization_id: admin.organizationId,
    role: 'GUARD',
    owner_id: admin.id,
  })
  const trail = "select action, actor_id from audit_logs where resource_name = 'Ada <b>' order by created_at"
  expect(await backend.sql(trail)).toEqual([
    { action: 'user_invited', actor_id: admin.id },
    { action: 'invite_accepted', actor_id: userId },
  ])
})

describe('a link that no longer works', () => {
  it.each([
    ['This invitation has already been used', { status: 'accepted' }],
    ['This invitation has been revoked', { status: 'revoked' }],
    ['This invitation has expired', { status: 'expired' }],
    ['This invitation has expired', { age: '8 days' }],
    ['Invalid invitation token', null],
  ])('says "%s"', async (error, values) => {
    await signIn('officer')
    const { token } = values ? await addInvitation({ ...values, email: 'officer@demo.test' }) : { token: 'invented' }
    expect(await validateInvite(token)).toEqual({ valid: false, error })
    expect(await trackRequests(() => validateInvite(token))).toEqual([])
    expect(await acceptExistingUserInvite(token, (await findPerson('officer')).id)).toEqual({ accepted: false, error })
  })

  it('works again once the suspension of its agency has ended, until it is revoked', async () => {
    const { token } = await addInvitation()
    const suspend = (isSuspended: boolean) =>
      backend.sql('update organizations set is_suspended = $1 where id = $2', [isSuspended, admin.organizationId])
    await suspend(true)
    expect(await validateInvite(token)).toEqual({ valid: false, error: expect.stringMatching(/^This agency is susp/) })
    await suspend(false)
    expect(await validateInvite(token)).toMatchObject({ valid: true })
    await backend.sql("update invitations set status = 'revoked' where organization_id = $1", [admin.organizationId])
    expect(await validateInvite(token), 'while its page lies open').toMatchObject({ valid: false })
  })

  it('is of no use to another person', async () => {
    const { token } = await addInvitation()
    await signIn('officer')
    expect(await acceptExistingUserInvite(token, (await findPerson('officer')).id)).toEqual({
      accepted: false,
      error: 'This invitation was sent to another email address',
    })
  })
})

it('asks once for all who wait, and again after passing trouble', async () => {
  const { token } = await addInvitation()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  interceptRequests(() => Response.json({}, { status: 429 }))
  expect((await validateInvite(token)).error).toBe('Too many requests. Please wait a moment and try again.')
  interceptRequests(() => new Response('<h1>Bad gateway</h1>', { status: 502 }))
  expect((await validateInvite(token)).error).toBe('Failed to validate invitation. Please try again.')
  interceptRequests(null)
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const release = holdAnswers('validate-invite')
  const hanging = validateInvite(token)
  await vi.advanceTimersByTimeAsync(10_000)
  expect((await hanging).valid).toBe(false)
  vi.useRealTimers()
  release()

  const requests = await trackRequests(() => Promise.all([validateInvite(token), validateInvite(token)]))
  expect(requests).toHaveLength(1)
  expect(await validateInvite('  ')).toEqual({ valid: false, error: 'Invalid invitation token' })
})

describe('inviting', () => {
  it.each([
    ['an organisation of others', { organizationId: 'a1000000-0000-4000-8000-000000000002' }, 403],
    ['a foreign owner', { ownerId: 'b0000000-0000-4000-8000-000000000002' }, 403],
    ['an operator', { role: 'SUPER_ADMIN' }, 400],
    ['no address', { to: 'nobody' }, 400],
    ['a member, in other letters', { to: 'OFFICER@demo.test' }, 409],
  ])('refuses %s', async (_, body, status) => {
    expect(await invite(body)).toEqual({ status, body: { error: expect.any(String) } })
  })

  it('is for administrators, and once for each person', async () => {
    expect((await invite({}, await signedInClient('officer'))).status).toBe(403)
    expect((await invite({}, backend.anonKey)).status).toBe(401)
    expect((await invite({})).status).toBe(200)
    expect((await invite({})).status).toBe(409)
  })

  it('leaves nothing behind when the mail fails', async () => {
    await backend.sql('alter table outbox rename to outbox_away')
    const answer = await invite({ to: 'lee@demo.test' })
    await backend.sql('alter table outbox_away rename to outbox')
    expect(answer.status).toBe(502)
    expect(await backend.sql("select id from invitations where email = 'lee@demo.test'")).toEqual([])
  })
})

describe('administering invitations', () => {
  beforeAll(async () => {
    await signIn('admin')
  })

  it('mails an open one again with a new term, after one refused token', async () => {
    const { id } = await addInvitation({ age: '6 days' })
    let refusals = 0
    interceptRequests(({ url }) =>
      url.pathname.endsWith('resend-invite-email') && refusals++ === 0 ? Response.json({}, { status: 401 }) : undefined,
    )
    const { success, newExpiresAt } = await resendInvitation(id)
    expect(success).toBe(true)
    expect(Date.parse(newExpiresAt ?? '')).toBeGreaterThan(Date.now() + 6.9 * DAY_MS)
    const listed = (await getPendingInvitations(admin.organizationId)).find((invitation) => invitation.id === id)
    expect(listed).toMatchObject({ resentCount: 1, token: expect.any(String) })
    expect((await readMails())[0]?.to).toEqual(['invited@demo.test'])

    interceptRequests(({ url }) =>
      url.pathname.includes('/functions/') ? Response.json({}, { status: 401 }) : undefined,
    )
    const requests = await trackRequests(async () =>
      expect(await resendInvitation(id)).toEqual({ success: false, error: 'Failed to resend invitation' }),
    )
    expect(requests.filter((request) => request.endsWith('resend-invite-email'))).toHaveLength(2)
  })

  it('revokes only what is open', async () => {
    const [open, used] = [await addInvitation(), await addInvitation({ status: 'accepted' })]
    vi.spyOn(console, 'error').mockImplementation(() => {})
    interceptRequests(({ method }) => (method === 'PATCH' ? 'cut-after' : undefined))
    expect(await revokeInvitation(open.id)).toBe(false)
    interceptRequests(null)
    expect(await revokeInvitation(open.id)).toBe(true)
    expect(await revokeInvitation(used.id)).toBe(false)
    expect(await resendInvitation(open.id)).toMatchObject({ success: false, error: expect.stringContaining('open') })
    expect(await readRow('select status from invitations where id = $1', [used.id])).toEqual({ status: 'accepted' })
  })

  it('refuses invitations of another organisation', async () => {
    const { id } = await addInvitation()
    const stranger = await signedInClient('otherAdmin')
    expect((await postFunction('resend-invite-email', { invitationId: id }, stranger)).status).toBe(404)
  })

  it('lists what became of the last ones, and clears them', async () => {
    const [lapsed, recent, old, revoked] = [
      await addInvitation({ age: '7 days' }),
      await addInvitation({ status: 'expired', age: '14.9 days' }),
      await addInvitation({ status: 'expired', age: '15.1 days' }),
      await addInvitation({ status: 'revoked', age: '9 days' }),
    ]
    const history = new Map((await getInvitationHistory(admin.organizationId)).map(({ id, status }) => [id, status]))
    expect([lapsed, recent, old, revoked].map(({ id }) => history.get(id))).toEqual([
      'expired',
      'expired',
      undefined,
      undefined,
    ])

    expect(await clearInvitations(admin.organizationId, [])).toEqual({ success: true, deletedCount: 0 })
    interceptRequests(() => 'cut')
    expect((await clearInvitations(admin.organizationId)).error).toBe('Failed to clear invitations. Please try again.')
    interceptRequests(null)
    expect((await clearInvitations(admin.organizationId, ['expired'])).deletedCount).toBeGreaterThanOrEqual(2)
    expect(await getPendingInvitations(admin.organizationId)).not.toEqual([])
    expect((await clearInvitations(admin.organizationId)).success).toBe(true)
    expect(await backend.sql('select id from invitations where organization_id = $1', [admin.organizationId])).toEqual(
      [],
    )
  })
})
