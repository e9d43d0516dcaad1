import type { SupabaseClient } from '@supabase/supabase-js'
import { beforeAll, expect, it, vi } from 'vitest'
import { backend, signedInClient } from '../../src/testing/backend'
import { postFunction, readMails } from '../../src/testing/functions'
import { findPerson } from '../../src/testing/rows'

let operator: SupabaseClient
let officer: SupabaseClient
let agency: string
beforeAll(async () => {
  ;[operator, officer] = await Promise.all([signedInClient('operator'), signedInClient('officer')])
  agency = (await findPerson('officer')).organizationId
})

const ask = async (action: string, parameters: object = {}, caller = operator) =>
  (await postFunction('super-admin-api', { action, ...parameters }, caller)).body
const readTrail = async () =>
  (await backend.sql('select action, details, target_identifier from platform_audit_logs order by created_at desc'))[0]

it.each([
  ['super-admin-api', { action: 'get_platform_stats' }],
  ['super-admin-api', { action: 'list_organizations', page: 1, pageSize: 10, search: '' }],
  ['super-admin-api', { action: 'get_organization', organizationId: crypto.randomUUID() }],
  ['super-admin-api', { action: 'search_users', search: 'demo', page: 1, pageSize: 10 }],
  ['super-admin-api', { action: 'get_audit_logs', page: 1, pageSize: 10 }],
  ['super-admin-api', { action: 'unsuspend_organization', organizationId: crypto.randomUUID() }],
  ['suspend-organization', { organizationId: crypto.randomUUID(), reason: 'Mine' }],
])('%s refuses an administrator %j', async (name, body) => {
  const { status, body: answer } = await postFunction(name, body, await signedInClient('admin'))
  expect({ status, answer }).toEqual({ status: 200, answer: { error: expect.stringMatching(/^Unauthorized/) } })
})

it('counts the platform and leaves a trail', async () => {
  const [counts] = await backend.sql(`select (select count(*)::int from organizations) "totalOrganizations",
    (select count(*)::int from profiles where is_active) "totalUsers", (select count(*)::int from sites) "totalSites"`)
  expect(await ask('get_platform_stats')).toMatchObject({ ...counts, recentSignups: expect.any(Number) })
  expect(await readTrail()).toMatchObject({ action: 'view_platform_stats' })
})

it('finds agencies by literal text, page by page', async () => {
  await backend.sql(
    `insert into organizations (name, created_at) values ('100% "Safe", Inc', now() + interval '1 hour')`,
  )
  const names = async (search: string, more = {}) => {
    const { organizations, total } = await ask('list_organizations', { page: 1, pageSize: 20, search, ...more })
    return { names: (organizations as { name: string }[]).map(({ name }) => name), total }
  }
  expect(await names('0% "safe", i')).toEqual({ names: ['100% "Safe", Inc'], total: 1 })
  expect(await names('%a%')).toEqual({ names: [], total: 0 })
  const all = await names('')
  expect(await names('', { page: 2, pageSize: 1 })).toEqual({ names: [all.names[1]], total: all.total })
  expect(await names('', { statusFilter: 'suspended' })).toEqual({ names: [], total: 0 })
  expect(await readTrail()).toMatchObject({ details: { totalResults: 0, page: 1, statusFilter: 'suspended' } })
})

it('shows an agency, people and the trail', async () => {
  await backend.sql("update profiles set is_active = false where email = 'officer@demo.test'")
  const { organization, users, userTotal, usersTruncated } = await ask('get_organization', { organizationId: agency })
  expect(users).toHaveLength(Number(userTotal))
  expect(users).not.toContainEqual(expect.objectContaining({ email: 'officer@demo.test' }))
  const { organizations } = await ask('list_organizations', { page: 1, pageSize: 20, search: 'billing@demo.test' })
  expect(organizations).toMatchObject([{ id: agency, userCount: userTotal }])
  await backend.sql('update organizations set billing_email = null where id = $1', [agency])
  const founded = await ask('list_organizations', { page: 1, pageSize: 20, search: 'admin@demo.test' })
  expect(founded.organizations).toMatchObject([{ id: agency, billing_email: 'admin@demo.test' }])
  expect({ organization, usersTruncated }).toMatchObject({
    organization: { is_suspended: false },
    usersTruncated: false,
  })
  await backend.sql("update profiles set email = 'new@mail.test' where email = 'officer@demo.test'")
  const found = await ask('search_users', { search: 'OFFICER@demo', page: 1, pageSize: 20 })
  const person = { email: 'new@mail.test', sign_in_email: 'officer@demo.test', is_active: false }
  expect(found).toMatchObject({ total: 1, users: [{ ...person, organizations: { id: agency } }] })
  await backend.sql("update profiles set is_active = true, email = 'officer@demo.test' where email = 'new@mail.test'")
  const trail = await ask('get_audit_logs', { page: 1, pageSize: 1, actionFilter: 'view_organization' })
  expect(trail).toMatchObject({ logs: [{ action: 'view_organization', target_type: 'organization' }] })
})

it('locks an agency out and lets it in again', async () => {
  const heard = new Promise((resolve) => {
    void officer.auth.getUser().then(({ data }) => {
      const filter = `id=eq.${data.user?.id}`
      const channel = officer.channel('own-profile')
      channel.on('postgres_changes', { event: 'UPDATE', schema: 'public', table: 'profiles', filter }, resolve)
      channel.subscribe((status) => {
        if (status === 'SUBSCRIBED') void suspend()
      })
    })
  })
  const suspend = () => postFunction('suspend-organization', { organizationId: agency, reason: 'Unpaid' }, operator)
  await heard
  const { error } = await officer.from('profiles').select('id')
  expect(error).toMatchObject({ code: '42501', message: 'This organization is suspended' })
  expect((await officer.auth.refreshSession()).error).not.toBeNull()
  const [organization] = await backend.sql('select suspended_reason from organizations where id = $1', [agency])
  expect(organization).toEqual({ suspended_reason: 'Unpaid' })
  await vi.waitFor(async () =>
    expect((await readMails())[0]).toMatchObject({
      to: ['admin@demo.test'],
      subject: expect.stringMatching(/suspended$/),
    }),
  )

  // Another operator has not seen it yet: nobody is told twice.
  expect((await suspend()).body).toEqual({ success: true })
  for (const _ of ['first', 'again']) {
    expect(await ask('unsuspend_organization', { organizationId: agency })).toEqual({ success: true })
  }
  const returned = await signedInClient('officer')
  expect((await returned.from('profiles').select('id')).data?.length).toBeGreaterThan(0)
  expect((await readMails())[0]?.subject).toMatch(/can be used again$/)
  const trail = await backend.sql(
    "select changes from audit_logs where organization_id = $1 and changes ? 'is_suspended' order by created_at desc",
    [agency],
  )
  expect(trail).toEqual(
    [false, true].map((isSuspended) => ({ changes: { is_suspended: { old: !isSuspended, new: isSuspended } } })),
  )
})

it('appoints the people of the setting by their confirmed sign-in address', async () => {
  await backend.sql("update profiles set email = 'boss@platform.test' where email = 'officer@other.test'")
  await backend.sql("select appoint_operators(array['boss@platform.test', 'admin@other.test'])")
  const appointed = await backend.sql('select email from profiles where is_super_admin order by email')
  expect(appointed).toContainEqual({ email: 'admin@other.test' })
  expect(appointed).not.toContainEqual({ email: 'boss@platform.test' })
})

it.each([
  ['a walk away', { lat: 37.801, lng: -122.3 }, true],
  ['another city a minute later', { lat: 34.05, lng: -118.24 }, false],
  ['no position', { lat: 137, lng: 0 }, false],
])('judges %s', async (_, place, valid) => {
  const { id } = await findPerson('officer')
  await backend.sql('insert into guards (user_id) values ($1) on conflict do nothing', [id])
  await backend.sql(
    `insert into guard_paths (guard_id, location_lat, location_lng, "timestamp")
     select id, 37.8, -122.3, '2026-01-05T08:00:00Z' from guards where user_id = $1 on conflict do nothing`,
    [id],
  )
  const position = { ...place, accuracy: 10, timestamp: Date.parse('2026-01-05T08:01:00Z') }
  const { body } = await postFunction('validate-position', { position }, await signedInClient('officer'))
  expect(body).toMatchObject({ valid })
})
