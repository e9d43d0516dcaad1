import { beforeAll, expect, test } from 'vitest'
import { deleteSite } from '../../src/services/sites/siteEditing'
import { backend, signedInClient, signIn, trackRequests } from '../../src/testing/backend'
import { addSite, findPerson, readRow } from '../../src/testing/rows'

// What takes a moment in the first months must not take longer with each year.

beforeAll(async () => {
  const { id, organizationId } = await findPerson('officer')
  await backend.sql(`do $$ begin
    set local session_replication_role = replica;
    insert into log_entries (user_id, organization_id, type, content, audience, metadata, "timestamp", created_at)
    select '${id}', '${organizationId}', 'SCAN', 'Gate', 'both', '{"checkpointId": "gate"}', moment, moment
    from generate_series(now() - interval '2 years', now() - interval '3 days', interval '5 minutes') moment;
    insert into guards (user_id, organization_id, status, shift_start_time)
    values ('${id}', '${organizationId}', 'ON_PATROL', now() - interval '6 hours')
    on conflict (user_id) do update set status = excluded.status, shift_start_time = excluded.shift_start_time;
    insert into admin_alerts (type, details, officer_id, organization_id, metadata, "timestamp")
    select 'MISSED_SCAN', 'Missed', '${id}', '${organizationId}', jsonb_build_object('checkpointId', n), now() - n * interval '3 minutes'
    from generate_series(1, 70) n;
  end $$`)
  await backend.sql('analyze')
}, 120_000)

test('a desk that is opened in a bad night reads its alerts at once', async () => {
  const admin = await signedInClient('admin')
  const startedAt = performance.now()
  const { data } = await admin.rpc('read_alerts', { p_since: null }).throwOnError()
  expect(performance.now() - startedAt).toBeLessThan(1500)
  expect(data.filter(({ details }: { details: string }) => details === 'Missed')).toHaveLength(70)
})

test('a site with years of entries has the time that its deletion takes', async () => {
  const { organizationId } = await findPerson('admin')
  const site = await addSite(organizationId, 'Old Mill')
  await signIn('admin')
  const requests = await trackRequests(() => deleteSite(site))
  const { limits } = await readRow<{ limits: string[] }>(
    `select coalesce(array_agg(setting), '{}') as limits from pg_proc, unnest(proconfig) setting
     where 'POST /rest/v1/rpc/' || proname = any ($1) and setting like 'statement_timeout=%'`,
    [requests],
  )
  expect(limits).toEqual(['statement_timeout=2min'])
  expect(await backend.sql('select from sites where id = $1', [site])).toEqual([])
})
