import { render, screen } from '@testing-library/react'
import { expect, it } from 'vitest'
import { DataContext, type DataContextValue } from '../../../providers/DataProvider'
import { ToastProvider } from '../../../providers/ToastProvider'
import { fetchShiftReportById } from '../../../services/reportService'
import { acknowledgeHandoff } from '../../../services/shiftHandoffService'
import { signIn } from '../../../testing/backend'
import { addSite, findPerson, readRow } from '../../../testing/rows'
import type { User } from '../../../types/user'
import { ReportDetailPane } from '../detail/ReportDetailPane'

it('tells the office who has read the note for all officers', async () => {
  await signIn('officer')
  const officer = await findPerson('officer')
  const siteId = await addSite(officer.organizationId, 'Mill')
  const { id } = await readRow<{ id: string }>(
    `insert into shift_reports (organization_id, guard_id, guard_name, site_id, status, date, handoff_notes, shift_end_time)
     values ($1, gen_random_uuid(), 'Lena', $2, 'COMPLETED', current_date, 'Gas smell in P2', now()) returning id`,
    [officer.organizationId, siteId],
  )
  const users = [{ id: officer.id, name: 'Marcus Webb' }] as User[]
  const show = async () => {
    await signIn('admin')
    const report = await fetchShiftReportById(id)
    if (!report) throw new Error('No report')
    return render(
      <ToastProvider>
        <DataContext value={{ users } as DataContextValue}>
          <ReportDetailPane
            report={report}
            user={{ ...officer, role: 'ADMIN' } as unknown as User}
            tab="report"
            onChangeTab={() => {}}
            onBack={() => {}}
            onReplace={() => {}}
          />
        </DataContext>
      </ToastProvider>,
    )
  }
  const { unmount } = await show()
  expect(screen.getByText('Nobody has acknowledged it yet.')).toBeTruthy()
  unmount()

  await signIn('officer')
  expect(await acknowledgeHandoff(id, officer.id)).toBe(true)
  await show()
  expect(screen.getByText(/^Acknowledged by Marcus Webb @ /)).toBeTruthy()
})
