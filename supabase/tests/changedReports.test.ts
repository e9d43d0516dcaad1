// @vitest-environment node
import { beforeEach, expect, it, vi } from 'vitest'
import { backend, signedInClient } from '../../src/testing/backend'
import { findPerson, readRow } from '../../src/testing/rows'
import { deliverScheduledReport } from '../functions/_shared/scheduledReports/delivery.ts'

beforeEach(() => {
  const settings: Record<string, string> = { SUPABASE_URL: backend.url, SUPABASE_SERVICE_ROLE_KEY: backend.serviceKey }
  vi.stubGlobal('Deno', { env: { get: (name: string) => settings[name] } })
})

it.each([
  ['weekly', 9],
  ['daily', 1],
])('a %s report that becomes a payroll tells no hours that were paid before', async (frequency, hours) => {
  const admin = await signedInClient('admin')
  const { organizationId } = await findPerson('admin')
  const guard = await findPerson('officer')
  await backend.sql('delete from time_logs where organization_id = $1', [organizationId])
  // One night in each of four weeks, and a short visit on the day before the last mail.
  await backend.sql(
    `insert into time_logs (user_id, organization_id, date, start_time, end_time, created_at)
     select $1, $2, night, night, night + interval '8 hours', night + interval '8 hours'
     from generate_series(timestamptz '2022-05-04T16:00Z', '2022-05-25T16:00Z', interval '7 days') night`,
    [guard.id, organizationId],
  )
  await backend.sql(
    `insert into time_logs (user_id, organization_id, date, start_time, end_time, created_at)
     values ($1, $2, '2022-05-29', '2022-05-29T16:00Z', '2022-05-29T17:00Z', '2022-05-29T17:00Z')`,
    [guard.id, organizationId],
  )
  const { data } = await admin
    .from('scheduled_reports')
    .insert({
      name: 'Weekly',
      report_type: 'shift_summary',
      frequency,
      recipients: ['books@mill.test'],
      organization_id: organizationId,
    })
    .select('id')
    .single()
    .throwOnError()
  await backend.sql("update scheduled_reports set created_at = '2022-05-01' where id = $1", [data.id])
  const tell = async (day: string, userId: string | null = null) => {
    const schedule = await readRow('select *, told_day::text, told_since::text from scheduled_reports where id = $1', [
      data.id,
    ])
    await deliverScheduledReport(schedule as never, userId, Date.parse(`${day}T15:00Z`))
    return readRow(
      'select metrics_snapshot from scheduled_report_logs where scheduled_report_id = $1 order by sent_at desc limit 1',
      [data.id],
    )
  }
  for (const day of ['2022-05-09', '2022-05-16', '2022-05-23']) await tell(day)
  if (frequency === 'daily') await tell('2022-05-29')
  await admin.from('scheduled_reports').update({ report_type: 'payroll_report' }).eq('id', data.id).throwOnError()
  expect((await tell('2022-05-30', guard.id)).metrics_snapshot, 'on request').toMatchObject({ hours })
  expect((await tell('2022-05-30')).metrics_snapshot).toMatchObject({ hours })
  expect((await tell('2022-06-06')).metrics_snapshot).toMatchObject({ hours: 0 })
})
