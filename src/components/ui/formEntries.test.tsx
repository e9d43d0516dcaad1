import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { ToastProvider } from '../../providers/ToastProvider'
import type { ScheduledReport } from '../../types/scheduledReport'
import { EmailReportEditorModal } from '../settings/emailReports/EmailReportEditorModal'
import { ClientFormModal } from '../sites/ClientFormModal'

const onClose = vi.fn()
const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }))
const question = () => screen.queryByText('Discard what you entered?')

afterEach(() => {
  cleanup()
  onClose.mockClear()
})

it('asks before the cross of a form throws away what was typed', () => {
  render(<ClientFormModal onSave={vi.fn()} onClose={onClose} />, { wrapper: ToastProvider })
  fireEvent.input(screen.getByLabelText(/^Client Name/), { target: { value: 'Calder Builders' } })
  press('Close')
  expect(onClose).not.toHaveBeenCalled()
  press('Keep Editing')
  expect(screen.getByLabelText<HTMLInputElement>(/^Client Name/).value).toBe('Calder Builders')
  press('Close')
  press('Discard')
  expect(onClose).toHaveBeenCalledOnce()
})

it('closes at once where nothing was entered', () => {
  render(<ClientFormModal onSave={vi.fn()} onClose={onClose} />, { wrapper: ToastProvider })
  press('Close')
  expect(onClose).toHaveBeenCalledOnce()
})

it('asks before Escape or Back throws away what was chosen with buttons alone', () => {
  const sites = ['Mill', 'Dock'].map((name) => ({ id: name, name, clientName: name, timezone: 'America/Denver' }))
  const report = { id: 'r', name: 'Weekly', reportType: 'shift_summary', frequency: 'weekly', recipients: ['a@b.test'] }
  render(
    <EmailReportEditorModal
      existingReport={{ ...report, timezone: 'America/Denver', isActive: true } as unknown as ScheduledReport}
      sites={sites}
      guards={[]}
      clients={[]}
      members={[]}
      onSave={vi.fn()}
      onClose={onClose}
    />,
    { wrapper: ToastProvider },
  )
  press('Mill')
  fireEvent.keyDown(screen.getByRole('dialog'), { key: 'Escape' })
  expect(onClose).not.toHaveBeenCalled()
  expect(question()).not.toBeNull()
})
