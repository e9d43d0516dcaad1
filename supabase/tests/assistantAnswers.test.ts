import { expect, it } from 'vitest'
import { AGENT_QUICK_PROMPTS } from '../../src/components/command/agent/agentTexts'
import { askAdminAgent } from '../../src/services/agentService'
import { backend, signIn } from '../../src/testing/backend'
import { addShift, addSite, findPerson, readRow } from '../../src/testing/rows'

await signIn('admin')
const officer = await findPerson('officer')
const dock = await addSite(officer.organizationId, 'Dock')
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

const shift = await addShift(officer, Date.now() - 8 * 3_600_000, dock)
await backend.sql(`update shifts set site_name = 'Dock' where id = $1`, [shift])
const askOwn = async (question: string) => (await askAdminAgent(question, 'c')).response
const addEntry = async (hoursAgo: number, type: string, content: string, metadata: object = {}, severity = '') => {
  const { id } = await readRow<{ id: string }>(
    `insert into log_entries (user_id, organization_id, shift_id, type, severity, content, audience, timestamp, metadata)
     values ($1, $2, $3, $4, nullif($5, ''), $6, 'both', now() - $7::float * interval '1 hour', $8) returning id`,
    [officer.id, officer.organizationId, shift, type, severity, content, hoursAgo, JSON.stringify(metadata)],
  )
  return id
}

it('tells what was done about an incident, what came of it, and who has answered a call', async () => {
  await addEntry(6, 'INCIDENT', '[FIRE] Smoke in the boiler room', { actionTaken: 'Called the fire brigade' }, 'HIGH')
  await addEntry(5, 'OBSERVATION', '[Note] False alarm, it was steam.')
  const call = await addEntry(4, 'INCIDENT', '[EMERGENCY] Help', { reviewed: true }, 'CRITICAL')
  await backend.sql(
    `insert into admin_alerts (id, type, details, officer_id, organization_id, metadata, answered_at, answered_by_name)
     values ($1, 'EMERGENCY', 'Help', $2, $3, $4, now(), 'Dana')`,
    [call, officer.id, officer.organizationId, JSON.stringify({ incidentId: call })],
  )
  const response = await askOwn('Who called for help, and did anybody answer?')
  expect(response).toMatch(/Smoke in the boiler room .*Called the fire brigade.*False alarm, it was steam\.$/m)
  expect(response).toMatch(/\*\*CRITICAL\*\*.*: Help \(Marcus Reed, reviewed, answered by Dana, .+ [AP]M\)$/m)
  expect(response).toMatch(/\*\*HIGH\*\* .+ \(arrived .+ [AP]M\)/)
})

it('names calls for help to who asks whether all are safe', async () => {
  expect(await askOwn('Is everyone safe?')).toContain('**CRITICAL**')
})

it('tells what officers noted where somebody asks what happened', async () => {
  await addEntry(1, 'OBSERVATION', '[Maintenance] Broken window at the gate')
  await addEntry(1, 'IMAGE', 'Image Uploaded: "Graffiti on the wall"')
  await addEntry(1, 'SYSTEM', 'Manual Location Check-In\nNotes: Back door forced')
  const response = await askOwn('What happened at the dock last night?')
  for (const note of ['Broken window at the gate', 'Graffiti on the wall', 'Back door forced'])
    expect(response).toMatch(new RegExp(`^- .* at Dock: .*${note}.*\\(Marcus Reed\\)$`, 'm'))
})

it('calls no certificate expired that was renewed', async () => {
  await backend.sql(
    `insert into certifications (user_id, title, expiration)
     values ($1, 'First Aid', now() - interval '20 days'), ($1, 'First aid ', now() + interval '2 years'),
       ($1, 'Dog Handling', now() - interval '20 days')`,
    [officer.id],
  )
  const response = await ask('Expiring Certs')
  expect(response).toContain('**Marcus Reed**, Dog Handling: has expired')
  expect(response).not.toMatch(/Marcus Reed\*\*, First Aid/i)
})

it.each(['Which rounds were missed?', 'Did anybody miss a checkpoint?', 'What was not scanned?'])(
  'tells missed rounds to who asks "%s"',
  async (question) => {
    await backend.sql('delete from admin_alerts')
    await backend.sql(
      `insert into admin_alerts (type, details, officer_id, organization_id, occurred_at)
       values ('MISSED_SCAN', 'Marcus Reed has missed Roof', $1, $2, now() - interval '3 hours')`,
      [officer.id, officer.organizationId],
    )
    expect(await askOwn(question)).toContain('has missed Roof')
  },
)
