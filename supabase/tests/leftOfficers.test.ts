// @vitest-environment node
import { beforeEach, expect, it, vi } from 'vitest'
import { backend, signedInClient } from '../../src/testing/backend'
import { readMails } from '../../src/testing/functions'
import { findPerson, readRow } from '../../src/testing/rows'
import { deliverScheduledReport } from '../functions/_shared/scheduledReports/delivery.ts'

const SAMUEL = 'b0000000-0000-4000-8000-000000000004'

beforeEach(() => {
  const settings: Record<string, string> = { SUPABASE_URL: backend.url, SUPABASE_SERVICE_ROLE_KEY: backend.serviceKey }
  vi.stubGlobal('Deno', { env: { get: (name: string) => settings[name] } })
})

it('a payroll goes on with the hours that it has told of an officer who is in it no longer', async () => {
  const admin = await signedInClient('admin')
  const { organizationId } = await findPerson('admin')
  const guard = await findPerson('officer')
  await backend.sql('delete from time_logs where organization_id = $1', [organizationId])
  const hours = await readRow(
    `insert into time_logs (user_id, organization_id, date, start_time, end_time, created_at)
     select $1, $2, night, night, night + interval '8 hours', night + interval '8 hours'
     from (select date_trunc('day', now()) - interval '4 days' as night) nights returning id`,
    [guard.id, organizationId],
  )
  const addPayroll = async (guard_ids: string[]): Promise<string> => {
    const { data } = await admin
      .from('scheduled_reports')
      .insert({
        name: 'Wages',
        report_type: 'payroll_report',
        frequency: 'weekly',
        recipients: ['books@mill.test'],
        guard_ids,
        organization_id: organizationId,
      })
      .select('id')
      .single()
      .throwOnError()
    return data.id
  }
  const tell = async (id: string) => {
    const schedule = await readRow('select *, told_day::text, told_since::text from scheduled_reports where id = $1', [
      id,
    ])
    await deliverScheduledReport(schedule as never, null, Date.now() + 1)
    return (await readMails())[0]?.text
  }
  const payroll = await addPayroll([guard.id, SAMUEL])
  expect(await tell(payroll)).toContain('8 hours still wait for approval')
  await admin
    .from('scheduled_reports')
    .update({ guard_ids: [SAMUEL] })
    .eq('id', payroll)
    .throwOnError()
  await admin.from('time_logs').update({ status: 'APPROVED' }).eq('id', hours.id).throwOnError()
  expect(await tell(payroll)).toContain('Approved since the last report: 8 hours.')
  expect(await tell(await addPayroll([guard.id])), 'paid twice').toContain('No hours were recorded in this period.')
})
