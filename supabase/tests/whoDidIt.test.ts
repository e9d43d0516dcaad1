// @vitest-environment node
import { expect, test } from 'vitest'
import { backend, signedInClient } from '../../src/testing/backend'
import { postFunction } from '../../src/testing/functions'
import { findPerson } from '../../src/testing/rows'

test('the operators’ trail has who closed a ticket', async () => {
  const officer = await signedInClient('officer')
  const operator = await signedInClient('operator')
  const { id } = await findPerson('officer')
  const ticket = { id: crypto.randomUUID(), user_id: id, type: 'support', subject: 'Lost phone', message: 'Help' }
  await officer.from('feedback_tickets').insert(ticket).throwOnError()
  await operator.from('feedback_tickets').update({ priority: 'high' }).eq('id', ticket.id).throwOnError()
  await operator.from('feedback_tickets').update({ status: 'closed' }).eq('id', ticket.id).throwOnError()
  const trail = await backend.sql(
    "select actor_email, action, target_identifier, details from platform_audit_logs where target_type = 'ticket'",
  )
  expect(trail).toEqual([
    {
      actor_email: 'operator@demo.test',
      action: 'update_ticket',
      target_identifier: expect.stringMatching(/^#\d+$/),
      details: { status: 'closed', before: 'open' },
    },
  ])
})

test('the audit trail has who took back the review of an incident, and whose it was', async () => {
  const { id, organizationId } = await findPerson('officer')
  const office = await signedInClient('admin')
  const entry = crypto.randomUUID()
  await backend.sql(
    `insert into log_entries (id, user_id, organization_id, type, content, severity, audience, metadata)
     values ($1, $2, $3, 'INCIDENT', 'Broken window', 'MEDIUM', 'both', '{"description": "Broken window"}')`,
    [entry, id, organizationId],
  )
  const review = (metadata: object) => office.from('log_entries').update({ metadata }).eq('id', entry).throwOnError()
  await review({ reviewed: true, reviewedAt: '2026-03-05T02:10:00Z', reviewedBy: id, reviewedByName: 'Omar Diaz' })
  await review({ reviewed: false, reviewedAt: null, reviewedBy: null, reviewedByName: null })
  const trail = await backend.sql('select actor_email, changes from audit_logs where resource_id = $1', [entry])
  expect(trail).toEqual([{ actor_email: 'admin@demo.test', changes: { reviewedByName: { old: 'Omar Diaz' } } }])
})

test('the audit trail has who sent an email report by hand', async () => {
  const office = await signedInClient('admin')
  const { organizationId } = await findPerson('admin')
  const schedule = {
    ...{ organization_id: organizationId, name: 'Payroll', report_type: 'payroll_report', frequency: 'weekly' },
    recipients: ['pay@desk.test'],
  }
  const { data } = await office.from('scheduled_reports').insert(schedule).select('id').single().throwOnError()
  await postFunction('send-scheduled-report', { scheduledReportId: data?.id }, office)
  const trail = "select actor_email, resource_name, metadata from audit_logs where action = 'report_mailed'"
  expect(await backend.sql(trail)).toEqual([
    { actor_email: 'admin@demo.test', resource_name: 'Payroll', metadata: { to: ['pay@desk.test'] } },
  ])
})
