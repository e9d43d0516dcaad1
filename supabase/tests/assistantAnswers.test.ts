import { expect, it } from 'vitest'
import { AGENT_QUICK_PROMPTS } from '../../src/components/command/agent/agentTexts'
import { askAdminAgent } from '../../src/services/agentService'
import { backend, signIn } from '../../src/testing/backend'
import { findPerson } from '../../src/testing/rows'

await signIn('admin')
const officer = await findPerson('officer')
await backend.sql('delete from time_logs')
await backend.sql("delete from log_entries where type = 'INCIDENT'")
await backend.sql(
  `insert into guards (user_id, organization_id, status, site_name, shift_start_time)
   values ($1, $2, 'ON_PATROL', 'Dock', now() - interval '30 hours')
   on conflict (user_id) do update set status = 'ON_PATROL', site_name = 'Dock', shift_start_time = excluded.shift_start_time`,
  [officer.id, officer.organizationId],
)

async function ask(label: string) {
  const { response } = await askAdminAgent(
    AGENT_QUICK_PROMPTS.find((prompt) => prompt.label === label)?.query ?? '',
    'c',
  )
  return response
}

it('names who is in a severe incident, and the day on which a watch began', async () => {
  const tell = async () => (await ask('Fleet Status')).split('\n').find((line) => line.includes('at Dock'))
  expect(await tell()).toMatch(/since [A-Z][a-z]{2} \d+, \d+:\d\d [AP]M/)
  expect(await tell()).not.toContain('incident')
  await backend.sql(
    `insert into log_entries (user_id, organization_id, type, severity, content, audience, timestamp)
     values ($1, $2, 'INCIDENT', 'CRITICAL', 'Help', 'both', now() - interval '1 minute')`,
    [officer.id, officer.organizationId],
  )
  expect(await tell()).toContain('open CRITICAL incident')
  await backend.sql(`update log_entries set metadata = '{"reviewed": true}' where content = 'Help'`)
  expect(await tell()).not.toContain('incident')
})

it('counts the hours of running watches, and names who is near overtime', async () => {
  await backend.sql(`update guards set shift_start_time = now() - interval '7 hours' where user_id = $1`, [officer.id])
  const tell = async () => (await ask('Officer Hours')).split('\n').find((line) => line.includes('Marcus Reed'))
  expect(await tell()).toMatch(/: 7 h 00 min, 7 h 00 min of them on the running watch$/)
  await backend.sql(
    `insert into time_logs (user_id, organization_id, date, start_time, end_time)
     select $1, $2, now(), now() - interval '1 day' * n - interval '8 hours', now() - interval '1 day' * n
     from generate_series(1, 4) n`,
    [officer.id, officer.organizationId],
  )
  expect(await tell()).toMatch(/: 39 h 00 min, 7 h 00 min of them on the running watch, near 40 hours$/)
})

it('names silent phones and missed rounds to who asks for alerts, and who has settled them', async () => {
  await backend.sql('delete from admin_alerts')
  await backend.sql(
    `insert into admin_alerts (type, details, officer_id, organization_id, occurred_at, answered_at, answered_by_name)
     values ('GUARD_UNRESPONSIVE', 'Ann at Dock: phone silent.', $1, $2, now() - interval '2 hours', null, null),
       ('GUARD_UNRESPONSIVE', 'Ben at Mill: phone silent.', $1, $2, now() - interval '2 hours', now(), 'Dana')`,
    [officer.id, officer.organizationId],
  )
  await backend.sql(
    `insert into admin_alerts (type, details, officer_id, organization_id)
     select 'LOW_BATTERY', 'Cy missed Gate ' || n, $1, $2 from generate_series(1, 60) n`,
    [officer.id, officer.organizationId],
  )
  await backend.sql("update admin_alerts set type = 'MISSED_SCAN' where type = 'LOW_BATTERY'")
  const { response } = await askAdminAgent('Were there any alerts or problems tonight?', 'c')
  expect(response).toMatch(/Ann at Dock: phone silent\.$/m)
  expect(response).toMatch(/Ben at Mill: phone silent\. \(answered by Dana\)$/m)
  expect(response).toMatch(/^- and 12 more$/m)
})
