// @vitest-environment node
import { expect, test } from 'vitest'
import { signedInClient } from '../../src/testing/backend'
import { addSite, findPerson, readRow } from '../../src/testing/rows'

test("an officer's own report tells, as that of the office, what the relief noted of an incident", async () => {
  const officer = await findPerson('officer')
  const colleague = await readRow<{ id: string }>("select id from profiles where email = 'elena.torres@demo.test'")
  const siteId = await addSite(officer.organizationId, 'Gas Works')
  const work = (userId: string, hoursAgo: number, type: string, content: string, minute: number) =>
    readRow<{ id: string; shift_id: string }>(
      `with shift as (
         insert into shifts (user_id, site_id, start_time, end_time, status)
         values ($1, $2, now() - $3 * interval '1 hour', now() - ($3 - 8) * interval '1 hour', 'COMPLETED') returning *
       )
       insert into log_entries (user_id, shift_id, site_id, type, content, audience, "timestamp")
       select user_id, id, site_id, $4, $5, 'both', start_time + $6 * interval '1 minute' from shift returning *`,
      [userId, siteId, hoursAgo, type, content, minute],
    )
  const incident = await work(officer.id, 20, 'INCIDENT', 'Smell of gas', 470)
  await work(colleague.id, 12, 'OBSERVATION', '[SAFETY] The utility found no leak.', 20)
  for (const who of ['admin', 'officer'] as const) {
    const entries = (await signedInClient(who)).from('log_entries').select('later_notes').eq('id', incident.id)
    expect((await entries).data, who).toEqual([{ later_notes: 'The utility found no leak.' }])
  }
  const invented = { ...incident, id: crypto.randomUUID() }
  const answer = await (await signedInClient('officer')).rpc('later_notes', { incident: invented })
  expect(answer.data, 'for an incident that there is not').toBeNull()
})
