import { configure, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { AuthContext } from '../../../providers/AuthProvider'
import { ToastProvider } from '../../../providers/ToastProvider'
import { interceptRequests, signIn } from '../../../testing/backend'
import { findPerson, readRow } from '../../../testing/rows'
import type { AuthContextValue } from '../../../types/auth'
import type { LogEntry, LogEntryType } from '../../../types/log'
import { ShiftDetailModal } from '../ShiftDetailModal'

// A report is written within seconds.
configure({ asyncUtilTimeout: 15_000 })

it('ends a shift with its written report and the note for the next officer, also when saving fails', async () => {
  await signIn('officer')
  const officer = await findPerson('officer')
  const start = Date.now() - 8 * 3_600_000
  const gate = { id: 'gate', name: 'Gate' }
  const record = (type: LogEntryType, content: string, metadata = {}): LogEntry => ({
    ...{ id: crypto.randomUUID(), timestamp: start + 60_000, audience: 'both' },
    ...{ type, content, metadata },
  })
  const endShift = vi.fn()
  render(
    <ToastProvider>
      <AuthContext value={{ currentUser: officer } as unknown as AuthContextValue}>
        <ShiftDetailModal
          isOpen
          isEndShiftContext
          onClose={() => {}}
          onConfirmEndShift={endShift}
          guard={{ id: officer.id, name: 'Marcus Webb', status: 'ON_PATROL', batteryLevel: 80, assignedRoute: 'Pier' }}
          shiftId={crypto.randomUUID()}
          shiftStartTime={start}
          checkpoints={[gate, { id: 'dock', name: 'Dock' }]}
          logs={[
            record('SCAN', 'Verified Checkpoint: Gate', { checkpointId: gate.id }),
            record('INCIDENT', 'Lock broken'),
          ]}
        />
      </AuthContext>
    </ToastProvider>,
  )
  expect(screen.getByRole('button', { name: 'Finalizing Report...' })).toHaveProperty('disabled', true)
  fireEvent.click(screen.getByRole('button', { name: 'Handoff Notes' }))
  fireEvent.change(screen.getByLabelText('Notes for next officer'), { target: { value: ' Dock door sticks ' } })

  interceptRequests(({ url, method }) =>
    method === 'POST' && url.pathname.endsWith('/shift_reports')
      ? Response.json({ code: '22001', message: 'value too long' }, { status: 400 })
      : undefined,
  )
  fireEvent.click(await screen.findByRole('button', { name: 'Confirm End of Watch' }))
  await screen.findByText(/^Report could not be saved: .+\. Shift will still end\.$/)
  expect(endShift).toHaveBeenCalledTimes(1)

  interceptRequests(null)
  fireEvent.click(screen.getByRole('button', { name: 'Confirm End of Watch' }))
  await waitFor(() => expect(endShift).toHaveBeenCalledTimes(2))
  const saved = await readRow(
    'select summary, status, site_name, handoff_notes, compliance_score from shift_reports where guard_id = $1 and shift_start_time = $2',
    [officer.id, new Date(start).toISOString()],
  )
  expect(saved).toEqual({
    summary: expect.stringContaining('Lock broken'),
    status: 'INCIDENT_REVIEW',
    site_name: 'Pier',
    handoff_notes: 'Dock door sticks',
    compliance_score: 50,
  })
})
