// @vitest-environment node
import { beforeAll, expect, it } from 'vitest'
import { backend, signedInClient } from '../../src/testing/backend'
import { postFunction, readMails } from '../../src/testing/functions'
import { addShift, addSite, findPerson } from '../../src/testing/rows'

let site: string

/** The officer who was there when the report was set up has left, and a colleague has the post. */
beforeAll(async () => {
  const { organizationId } = await findPerson('admin')
  site = await addSite(organizationId, 'Cold Store')
  const successor = await findPerson('officer')
  const shift = await addShift(successor, Date.now() - 40 * 3_600_000, site)
  await backend.sql(
    `insert into shift_reports (guard_id, organization_id, shift_id, site_id, status, date, shift_start_time, shift_end_time, created_at)
     select user_id, organization_id, id, site_id, 'COMPLETED', start_time, start_time, start_time + interval '8 hours', start_time + interval '8 hours'
     from shifts where id = $1`,
    [shift],
  )
  await backend.sql(
    `insert into log_entries (user_id, shift_id, site_id, type, content, severity, audience, "timestamp", created_at)
     select user_id, id, site_id, 'INCIDENT', 'Burglary', 'HIGH', 'both', start_time + interval '1 hour', start_time + interval '1 hour'
     from shifts where id = $1`,
    [shift],
  )
})

it.each([
  ['shift_summary', 'client@mill.test'],
  ['payroll_report', 'pay@mill.test'],
])('A %s says that officers who were not chosen are missing in it', async (report_type, reader) => {
  const admin = await signedInClient('admin')
  const { organizationId } = await findPerson('admin')
  const { data } = await admin
    .from('scheduled_reports')
    .insert({
      name: 'Cold Store',
      report_type,
      frequency: 'weekly',
      recipients: [reader],
      organization_id: organizationId,
      site_ids: [site],
      guard_ids: ['b0000000-0000-4000-8000-000000000004'],
    })
    .select('id')
    .single()
    .throwOnError()
  await postFunction('send-scheduled-report', { scheduledReportId: data?.id }, admin)
  const mail = (await readMails()).find(({ to }) => String(to) === reader)
  expect(mail?.text).toContain('Others worked, too: this report is about chosen officers alone.')
})
