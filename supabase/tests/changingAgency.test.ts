import { beforeEach, expect, test } from 'vitest'
import { backend, DEMO_PASSWORD, signedInClient } from '../../src/testing/backend'
import { addGuardCard, findPerson, readRow } from '../../src/testing/rows'

let target: string
let person: Awaited<ReturnType<typeof openAgency>>

beforeEach(async () => {
  target = (await findPerson('admin')).organizationId
  person = await openAgency()
})

/** Somebody with an agency of one's own, and an invitation to the demo agency. */
async function openAgency() {
  const client = await signedInClient(null)
  const email = `${crypto.randomUUID()}@demo.test`
  const { data } = await client.auth.signUp({
    email,
    password: DEMO_PASSWORD,
    options: { data: { agency_name: 'Small Agency' } },
  })
  const id = data.user?.id ?? ''
  const { agency } = await readRow<{ agency: string }>('select organization_id as agency from profiles where id = $1', [
    id,
  ])
  const accept = async () => {
    await backend.sql(
      "insert into invitations (organization_id, email, name, token) values ($1, $2, 'New', $2) on conflict do nothing",
      [target, email],
    )
    return client.rpc('accept_invitation', { p_token: email, p_user_id: id })
  }
  return { id, email, agency, client, accept }
}

test('the old agency has no more say over the sign-in, and a phone that knows only the old one can call for help', async () => {
  const { id, agency, client, accept } = person
  await client.from('user_sessions').insert({ user_id: id, organization_id: agency })
  // Nobody has looked at the card yet.
  const card = { user_id: id, front_image_url: 'a/front.jpg', validation_status: 'pending_review' }
  await client.from('guard_cards').insert(card).throwOnError()
  expect((await accept()).data).toEqual({ organization_id: target, role: 'GUARD' })
  const reviews = "select organization_id from admin_alerts where officer_id = $1 and type = 'CREDENTIAL_REVIEW'"
  expect(await backend.sql(reviews, [id])).toContainEqual({ organization_id: target })
  const trail = "select actor_id, metadata from audit_logs where organization_id = $1 and action = 'user_deactivated'"
  expect(await backend.sql(trail, [agency])).toEqual([{ actor_id: id, metadata: { reason: 'Joined another agency' } }])

  await backend.sql('update organizations set session_settings = $1 where id = $2', [
    '{"idle_timeout_minutes": 5}',
    agency,
  ])
  await backend.sql("update user_sessions set last_active_at = now() - interval '1 hour' where user_id = $1", [id])
  await backend.sql('select run_jobs()')
  await backend.sql('update user_sessions set force_logout_at = now() where user_id = $1', [id])
  const call = { type: 'EMERGENCY', details: 'Help', officer_id: id, organization_id: agency }
  const { data, error } = await client.from('admin_alerts').insert(call).select('organization_id').single()
  expect(error).toBeNull()
  expect(data).toEqual({ organization_id: target })
})

test("the old agency's tablet, where the person is still signed in, does not show the new agency", async () => {
  const { email, client, accept } = person
  const tablet = await signedInClient(null)
  await tablet.auth.signInWithPassword({ email, password: DEMO_PASSWORD })
  const readAgency = async (device: typeof client) => (await device.from('organizations').select('id')).data
  expect(await readAgency(tablet)).toHaveLength(1)
  await accept()
  expect(await readAgency(tablet)).toEqual([])
  expect(await readAgency(client)).toHaveLength(1)
})

test('an agency keeps an administrator as long as it has sites or people', async () => {
  const { agency, accept } = person
  await backend.sql("insert into sites (organization_id, name) values ($1, 'Mill')", [agency])
  expect((await accept()).error?.message).toMatch(/^You are the only administrator/)
  await backend.sql('delete from sites where organization_id = $1', [agency])
  const officer = await openAgency()
  const join = (role: string) =>
    backend.sql('update profiles set organization_id = $1, role = $2 where id = $3', [agency, role, officer.id])
  await join('GUARD')
  expect((await accept()).error?.message).toMatch(/^You are the only administrator/)
  await join('ADMIN')
  expect((await accept()).data).toMatchObject({ organization_id: target })
})

test('whoever was removed from one agency may join another, but not come back by oneself', async () => {
  const { id, agency, accept } = person
  const remove = (from: string) =>
    backend.sql("update profiles set is_active = false, organization_id = $1, role = 'GUARD' where id = $2", [from, id])
  await remove(target)
  expect((await accept()).error?.message).toMatch(/^You were removed from this agency/)
  await remove(agency)
  expect((await accept()).data).toEqual({ organization_id: target, role: 'GUARD' })
  expect(await readRow('select is_active from profiles where id = $1', [id])).toEqual({ is_active: true })
})

test('nobody joins a suspended agency; its own people may join another, save the only administrator', async () => {
  const { id, agency, accept } = person
  const suspend = (organization: string, isSuspended = true) =>
    backend.sql('update organizations set is_suspended = $1 where id = $2', [isSuspended, organization])
  await suspend(target)
  expect((await accept()).error?.message).toMatch(/^This agency is suspended/)
  expect(await readRow('select organization_id from profiles where id = $1', [id])).toEqual({ organization_id: agency })
  await suspend(target, false)

  await suspend(agency)
  const colleague = await openAgency()
  await backend.sql("update profiles set organization_id = $1, role = 'GUARD' where id = $2", [agency, colleague.id])
  expect((await accept()).error?.message).toMatch(/^You are the only administrator/)
  expect((await colleague.accept()).data).toEqual({ organization_id: target, role: 'GUARD' })
})

test('nobody leaves in the middle of a patrol', async () => {
  const { id, client, accept } = person
  await addGuardCard(id)
  await client.from('guards').insert({ user_id: id, status: 'ON_PATROL' })
  expect((await accept()).error?.message).toMatch(/^You are on patrol/)
  await client.from('guards').update({ status: 'OFF_DUTY' }).eq('user_id', id)
  expect((await accept()).error).toBeNull()
})

test.each(['is_active = false', "role = 'GUARD'", 'organization_id = null'])(
  'whoever invited an administrator and then got %s has invited officers only',
  async (change) => {
    const { id, agency } = person
    await backend.sql(
      `insert into invitations (organization_id, email, name, role, invited_by)
       select $1, 'friend@demo.test', 'Friend', role, $2 from unnest(array['ADMIN', 'GUARD']) role`,
      [agency, id],
    )
    await backend.sql(`update profiles set ${change} where id = $1`, [id])
    const invitations = await backend.sql('select role, status from invitations where invited_by = $1 order by role', [
      id,
    ])
    expect(invitations).toEqual([
      { role: 'ADMIN', status: 'revoked' },
      { role: 'GUARD', status: 'pending' },
    ])
  },
)

test('an operator who joins an agency stays one', async () => {
  await backend.sql("update profiles set role = 'SUPER_ADMIN' where id = $1", [person.id])
  expect((await person.accept()).data).toEqual({ organization_id: target, role: 'SUPER_ADMIN' })
})
