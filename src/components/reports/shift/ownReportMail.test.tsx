import { cleanup, configure, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, it } from 'vitest'
import { AuthContext } from '../../../providers/AuthProvider'
import { ToastProvider } from '../../../providers/ToastProvider'
import { backend, interceptRequests, signIn } from '../../../testing/backend'
import { readMails } from '../../../testing/functions'
import { addSite, findPerson, readRow } from '../../../testing/rows'
import type { AuthContextValue } from '../../../types/auth'
import { MyReportsView } from '../../officer/MyReportsView'

configure({ asyncUtilTimeout: 15_000 })
afterEach(cleanup)

const officer = { ...(await findPerson('officer')), name: 'Marcus Webb', role: 'GUARD' as const }

async function mailReport(site: string, recipient: string) {
  await signIn('officer')
  render(
    <ToastProvider>
      <AuthContext value={{ currentUser: officer } as unknown as AuthContextValue}>
        <MyReportsView user={officer} />
      </AuthContext>
    </ToastProvider>,
  )
  fireEvent.click(await screen.findByRole('button', { name: site }))
  fireEvent.click(await screen.findByRole('button', { name: 'Email Report' }))
  fireEvent.change(await screen.findByLabelText('Recipient Email'), { target: { value: recipient } })
  fireEvent.click(screen.getByRole('button', { name: 'Send Report' }))
  await screen.findByText(`Report emailed to ${recipient}`)
  return (await readMails()).find(({ to }) => [to].flat().includes(recipient))
}

it('tells a client, as the mails of the office do, what colleagues have reported and what was noted with photos', async () => {
  const colleague = await readRow<{ id: string }>("select id from profiles where email = 'elena.torres@demo.test'")
  const siteId = await addSite(officer.organizationId, 'Twin Gate')
  const watch = async (userId: string, type: string, content: string) => {
    const shift = await readRow<{ id: string }>(
      `insert into shifts (user_id, site_id, start_time, end_time, status)
       values ($1, $2, now() - interval '10 hours', now() - interval '2 hours', 'COMPLETED') returning id`,
      [userId, siteId],
    )
    await backend.sql(
      `insert into log_entries (user_id, shift_id, site_id, type, content, audience, "timestamp")
       values ($1, $2, $3, $4, $5, 'both', now() - interval '5 hours')`,
      [userId, shift.id, siteId, type, content],
    )
    return shift.id
  }
  await watch(colleague.id, 'INCIDENT', 'Car window smashed')
  await backend.sql(
    `insert into shift_reports (guard_id, guard_name, shift_id, site_id, status, date, summary, shift_start_time, shift_end_time)
     select user_id, 'Marcus Webb', id, site_id, 'COMPLETED', start_time::date, '## Summary
Quiet.', start_time, end_time from shifts where id = $1`,
    [await watch(officer.id, 'IMAGE', '1 Image Uploaded: "Label is torn"')],
  )
  const mail = await mailReport('Twin Gate', 'client@mill.test')
  expect(mail?.text).toContain('No incidents reported during this shift.')
  expect(mail?.text).toContain('Colleagues on the same watch reported 1 incident')
  expect(mail?.text).toContain('Label is torn')
})

it('tells the report as it was written where the line broke while its entries were read', async () => {
  const siteId = await addSite(officer.organizationId, 'Cold Store')
  await backend.sql(
    `with shift as (
       insert into shifts (user_id, site_id, start_time, end_time, status)
       values ($1, $2, now() - interval '30 hours', now() - interval '22 hours', 'COMPLETED') returning *
     ), entry as (
       insert into log_entries (user_id, shift_id, site_id, type, content, audience, "timestamp")
       select user_id, id, site_id, 'INCIDENT', 'Door forced', 'both', start_time + interval '1 hour' from shift
     )
     insert into shift_reports (guard_id, guard_name, shift_id, site_id, status, date, summary, shift_start_time, shift_end_time)
     select user_id, 'Marcus Webb', id, site_id, 'INCIDENT_REVIEW', start_time::date, $3, start_time, end_time from shift`,
    [officer.id, siteId, '## Summary\n1 incident.\n## Incidents\n- Door forced - Police called.'],
  )
  interceptRequests(({ url }) =>
    url.pathname.endsWith('log_entries') ? Response.json({}, { status: 400 }) : undefined,
  )
  const mail = await mailReport('Cold Store', 'client@cold.test')
  expect(mail?.text).toContain('Door forced - Police called.')
  expect(mail?.text).not.toMatch(/No incidents|No checkpoints/)
})
