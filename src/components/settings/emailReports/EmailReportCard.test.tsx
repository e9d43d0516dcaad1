import { fireEvent, render, screen } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { ToastProvider } from '../../../providers/ToastProvider'
import { backend, signIn } from '../../../testing/backend'
import { EmailReportCard } from './EmailReportCard'

it('shows to whom a daily report went two months ago', async () => {
  await signIn('admin')
  const { fetchScheduledReports } = await import('../../../services/scheduledReportService')
  const [report] = await fetchScheduledReports()
  if (!report) throw new Error('No report')
  await backend.sql(
    `insert into scheduled_report_logs (scheduled_report_id, status, recipients_sent, sent_at)
     select $1, 'success', array[format('day-%s@mill.test', day)], now() - day * interval '1 day' from generate_series(1, 60) day`,
    [report.id],
  )
  const actions = { onEdit: vi.fn(), onDelete: vi.fn(), onSendNow: vi.fn() }
  render(<EmailReportCard report={report} isSending={false} {...actions} />, { wrapper: ToastProvider })
  fireEvent.click(screen.getByRole('button', { name: /Show History/ }))
  await screen.findByText('day-1@mill.test')
  expect(screen.queryByText('day-60@mill.test')).toBeNull()
  fireEvent.click(screen.getByRole('button', { name: /Show Older/ }))
  await screen.findByText('day-60@mill.test')
  expect(screen.queryByRole('button', { name: /Show Older/ })).toBeNull()
})
