/** For tests of who can do what to an agency: new people, and a try at everything that the API offers. */
import type { SupabaseClient } from '@supabase/supabase-js'
import { expect } from 'vitest'
import { backend, DEMO_PASSWORD, signedInClient } from '../../src/testing/backend'
import { postFunction } from '../../src/testing/functions'
import { addGuardCard } from '../../src/testing/rows'
import { createFixtures, type Fixture, type People } from './fixtures'

export interface Person {
  id: string
  email: string
  client: SupabaseClient
}

/** A new person with a client of their own: without an agency, or a member of the given one. */
export async function addPerson(organizationId: string | null = null, role = 'GUARD'): Promise<Person> {
  const client = await signedInClient(null)
  const email = `${crypto.randomUUID()}@people.test`
  const { data, error } = await client.auth.signUp({ email, password: DEMO_PASSWORD })
  if (!data.user) throw error ?? new Error('No user')
  await movePerson(data.user.id, organizationId, role)
  await addGuardCard(data.user.id)
  return { id: data.user.id, email, client }
}

/** As an accepted invitation does it. */
export async function movePerson(id: string, organizationId: string | null, role = 'GUARD'): Promise<void> {
  await backend.sql('update profiles set organization_id = $1, role = $2 where id = $3', [organizationId, role, id])
}

/** One row of each table about the person, in the given agency. */
export async function plantRecords(people: People): Promise<Record<string, Fixture>> {
  const records: Record<string, Fixture> = createFixtures(people)
  for (const [table, { row }] of Object.entries(records)) {
    const columns = Object.keys(row).map((column) => `"${column}"`)
    await backend.sql(
      `insert into ${table} (${columns}) select ${columns} from jsonb_populate_record(null::${table}, $1::jsonb)
       on conflict do nothing`,
      [JSON.stringify(row)],
    )
  }
  return records
}

/** Runs something that must leave no trace in any table of the agency. */
export async function expectUnchanged(organizationId: string, run: () => Promise<unknown>): Promise<void> {
  const before = await readAgency(organizationId)
  await run()
  expect(await readAgency(organizationId)).toEqual(before)
}

/** Adds, changes and deletes in every table, and calls what members call. Whatever is answered: look at the rows. */
export async function tryEverything(client: SupabaseClient, records: Record<string, Fixture>, people: People) {
  for (const [table, { row, change }] of Object.entries(records)) {
    const key = row.id ? { id: row.id } : { user_id: row.user_id }
    await client.from(table).insert(row.id ? { ...row, id: crypto.randomUUID() } : row)
    await client.from(table).update(change).match(key)
    await client.from(table).delete().match(key)
  }
  const { officer, organization } = people
  const calls: [string, object][] = [
    ['log_audit_event', { p_organization_id: organization, p_actor_id: officer, p_action: 'x', p_resource_type: 'x' }],
    ['force_logout_user', { p_user_id: officer, p_admin_id: officer, p_reason: '' }],
    ['replace_certifications', { p_user_id: officer, p_certifications: [] }],
    ['cleanup_old_data', { p_organization_id: organization }],
  ]
  for (const [name, parameters] of calls) await client.rpc(name, parameters)
  const report = { reportId: records.shift_reports?.row.id }
  const requests: [string, object][] = [
    ['create-report-share-link', report],
    ['send-invite-email', { to: 'friend@people.test', name: 'Friend', organizationId: organization }],
    ['resend-invite-email', { invitationId: records.invitations?.row.id }],
    ['send-scheduled-report', { scheduledReportId: records.scheduled_reports?.row.id }],
    ['end-shift', { targetUserId: officer }],
  ]
  for (const [name, body] of requests) await postFunction(name, body, client)
}

async function readAgency(organizationId: string): Promise<Record<string, string[]>> {
  const tables = await backend.sql<{ name: string }>(
    `select table_name as name from information_schema.columns
     where table_schema = 'public' and column_name = 'organization_id' order by 1`,
  )
  const contents = { organizations: await readTexts('organizations', 'id', organizationId) }
  for (const { name } of tables) {
    Object.assign(contents, { [name]: await readTexts(name, 'organization_id', organizationId) })
  }
  return contents
}

async function readTexts(table: string, column: string, id: string): Promise<string[]> {
  const rows = await backend.sql<{ text: string }>(
    `select t::text as text from ${table} t where ${column}::text = $1 order by 1`,
    [id],
  )
  return rows.map(({ text }) => text)
}
