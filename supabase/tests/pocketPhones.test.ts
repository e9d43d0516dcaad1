import type { SupabaseClient } from '@supabase/supabase-js'
import { beforeAll, expect, test } from 'vitest'
import { backend, DEMO_PASSWORD, signedInClient } from '../../src/testing/backend'
import { readRow } from '../../src/testing/rows'
import { addPerson, type Person } from './attempts'

let agency: string
let admin: Person

beforeAll(async () => {
  ;({ id: agency } = await readRow<{ id: string }>(
    `insert into organizations (name, session_settings) values ('Mill', '{"idle_timeout_minutes": 60}') returning id`,
  ))
  admin = await addPerson(agency, 'ADMIN')
})

const now = () => new Date().toISOString()

async function idle(_: SupabaseClient, id: string) {
  await backend.sql("update user_sessions set last_active_at = now() - interval '2 hours' where user_id = $1", [id])
  await backend.sql('select run_jobs()')
}
async function makeRoom(desk: SupabaseClient, id: string) {
  const end = { is_active: false, force_logout_at: now(), force_logout_reason: 'Too many devices' }
  await desk.from('user_sessions').update(end).eq('user_id', id).throwOnError()
}
async function forceOut(_: SupabaseClient, id: string) {
  const order = { p_user_id: id, p_admin_id: admin.id, p_reason: 'Lost phone' }
  await admin.client.rpc('force_logout_user', order).throwOnError()
}

test.each([
  ['goes on taking pushes after idle hours and a sign-out at the desk', [idle], true],
  ['goes on taking pushes after other devices took its place', [makeRoom], true],
  ['takes none once its person is forced out', [forceOut], false],
  ['takes none once its person is forced out, although it was idle before', [idle, forceOut], false],
])('a phone in a pocket %s', async (_, ends, isActive) => {
  const { client: phone, id, email } = await addPerson(agency, 'ADMIN')
  const desk = await signedInClient(null)
  await desk.auth.signInWithPassword({ email, password: DEMO_PASSWORD })
  await phone.from('user_sessions').insert({ user_id: id }).throwOnError()
  await phone.from('device_tokens').insert({ user_id: id, token: id, platform: 'android' }).throwOnError()
  for (const end of ends) await end(desk, id)
  await desk.auth.signOut({ scope: 'local' })
  expect((await phone.auth.getUser()).error).not.toBeNull()
  expect(await readRow('select active from device_tokens where user_id = $1', [id])).toEqual({ active: isActive })
})
