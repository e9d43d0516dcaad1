import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { ThemeProvider } from '../../providers/ThemeProvider'
import { ToastProvider } from '../../providers/ToastProvider'
import { liveClient } from '../../services/backend/liveClient'
import { readAcknowledgedNotes } from '../../services/shiftHandoffService'
import { backend, interceptRequests, signIn } from '../../testing/backend'
import { addSite, findPerson } from '../../testing/rows'
import { PatrolOverview } from './PatrolOverview'
import { PendingHandoffBanner } from './PendingHandoffBanner'

afterEach(cleanup)

it('tells the relief, already on patrol, what the colleague leaves who goes home now', async () => {
  await signIn('officer')
  const { id: relief, organizationId } = await findPerson('officer')
  const siteId = await addSite(organizationId, 'Mill')
  const leaveNote = (note: string, siteOfNote = siteId) =>
    backend.sql(
      `insert into shift_reports (organization_id, guard_id, guard_name, site_id, status, date, handoff_notes, shift_end_time)
       values ($1, gen_random_uuid(), 'Lena', $2, 'COMPLETED', current_date, $3, now())`,
      [organizationId, siteOfNote, note],
    )
  render(<PendingHandoffBanner guardId={relief} siteId={siteId} />, { wrapper: ToastProvider })
  await vi.waitFor(() => expect(liveClient?.getChannels()[0]?.state).toBe('joined'), 4000)

  await leaveNote('Elsewhere', await addSite(organizationId, 'Pier'))
  await leaveNote('Intruder in the silo')
  await screen.findByText('Intruder in the silo')
  fireEvent.click(screen.getByRole('button', { name: 'Dismiss handoff banner' }))

  await leaveNote('Gate code changed')
  await screen.findByText('Gate code changed')
  expect(screen.getByText('2 notes from previous shift')).toBeTruthy()
  expect(screen.queryByText('Elsewhere')).toBeNull()

  // One that is written on the colleague's other phone comes into the same report.
  const [first] = screen.getAllByRole('button', { name: 'Acknowledge Handoff' })
  fireEvent.click(first as HTMLElement)
  await screen.findByText('1 note from previous shift')
  await backend.sql(
    `update shift_reports set handoff_notes = handoff_notes || ', dog loose', handoff_acknowledged_by = null
     where site_id = $1`,
    [siteId],
  )
  await screen.findByText('Gate code changed, dog loose')
  await screen.findByText('Intruder in the silo, dog loose')

  const isRead = new Promise((done) => {
    interceptRequests(({ url }) => {
      if (!url.pathname.endsWith('shift_reports')) return
      done(true)
      return 'cut'
    })
  })
  await backend.sql('update shift_reports set updated_at = now() where site_id = $1', [siteId])
  await isRead
  await new Promise((done) => setTimeout(done, 200))
  expect(screen.getByText('Intruder in the silo, dog loose')).toBeTruthy()
})

it('leaves an acknowledged note where the officer finds it hours later', async () => {
  await signIn('officer')
  const { id, organizationId } = await findPerson('officer')
  const siteId = await addSite(organizationId, 'Silo')
  await backend.sql(
    `insert into shift_reports (organization_id, guard_id, guard_name, site_id, status, date, handoff_notes, shift_end_time)
     values ($1, gen_random_uuid(), 'Lena', $2, 'COMPLETED', current_date, 'The gate code is 4711', now())`,
    [organizationId, siteId],
  )
  const place = { address: '', location: { lat: 40, lng: -75, timestamp: 0 }, geofenceRadius: 150 }
  const draw = () => (
    <ThemeProvider>
      <ToastProvider>
        <PendingHandoffBanner guardId={id} siteId={siteId} />
        <PatrolOverview
          site={{ name: 'Silo', instructions: '', ...place }}
          {...{ currentTime: 0, aiSummary: '', logs: [], guardLocation: null, onOpenMap: vi.fn() }}
          handoffNotes={readAcknowledgedNotes(id, siteId, 0)}
        />
      </ToastProvider>
    </ThemeProvider>
  )
  const { rerender } = render(draw())
  fireEvent.click(await screen.findByRole('button', { name: 'Acknowledge Handoff' }))
  await screen.findByText('Handoff Acknowledged')
  await vi.waitFor(() => expect(screen.queryByText('Incoming Handoff')).toBeNull())
  rerender(draw())
  expect(screen.getByText('Lena: The gate code is 4711')).toBeTruthy()
})
