import { cleanup, render, screen, waitFor } from '@testing-library/react'
import { MemoryRouter } from 'react-router'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { AuthContext } from '../../providers/AuthProvider'
import { PatrolContext } from '../../providers/PatrolProvider'
import { ToastProvider } from '../../providers/ToastProvider'
import { backend, interceptRequests, signIn } from '../../testing/backend'
import { addShift, findPerson, readRow } from '../../testing/rows'
import type { AuthContextValue } from '../../types/auth'
import type { PatrolContextValue } from '../../types/patrol'
import type { Checkpoint } from '../../types/site'
import { findScanDoubt } from '../../utils/scanDoubt'
import { ScanHandler } from './ScanHandler'

await signIn('officer')
const officer = await findPerson('officer')
const gate = await readRow<{ id: string; site_id: string }>(
  'select c.id, c.site_id from checkpoints c join sites s on s.id = c.site_id where s.organization_id = $1 limit 1',
  [officer.organizationId],
)
const checkpoints: Checkpoint[] = [{ id: gate.id, name: 'North Gate' }]
const site = { id: gate.site_id, name: 'Harbor', checkpoints }
const shiftId = await addShift(officer)
const persistCheckpointLastScanned = vi.fn()

beforeEach(() => persistCheckpointLastScanned.mockClear())
afterEach(cleanup)

function page(query: string, activeSite: typeof site | null = site, currentUser: typeof officer | null = officer) {
  const patrol = {
    ...{ activeSite, shiftId: activeSite && shiftId },
    ...{ isSessionRestored: true, persistCheckpointLastScanned },
  }
  return (
    <MemoryRouter initialEntries={[`/scan?${query}`]}>
      <ToastProvider>
        <AuthContext value={{ currentUser, dbConnected: true } as unknown as AuthContextValue}>
          <PatrolContext value={patrol as unknown as PatrolContextValue}>
            <ScanHandler />
          </PatrolContext>
        </AuthContext>
      </ToastProvider>
    </MemoryRouter>
  )
}
const LINK = `cp=${gate.id}&site=${site.id}&name=Gate`
const readScans = () =>
  backend.sql("select id from log_entries where content = 'Verified Checkpoint: North Gate' and shift_id = $1", [
    shiftId,
  ])

it.each([
  ['a link without a site', `cp=${gate.id}`, site, officer, 'Invalid QR code. Missing checkpoint or site information.'],
  ['nobody signed in', LINK, site, null, 'Please log in to record checkpoint scans.'],
  ['no patrol', LINK, null, officer, 'Please start a patrol before scanning checkpoints.'],
  [
    ...(['a patrol elsewhere', LINK, { ...site, id: 'other' }, officer] as const),
    'This checkpoint belongs to a different site. You are patrolling "Harbor".',
  ],
  ['an unknown checkpoint', `cp=x&site=${site.id}`, site, officer, 'Checkpoint not found at this site.'],
] as const)('records nothing for %s', async (_, query, activeSite, user, message) => {
  render(page(query, activeSite, user))
  await screen.findByText(message)
  expect(await readScans()).toHaveLength(0)
})

it('records a scan once, as soon as the patrol is known, also when it has to be tried again', async () => {
  let refusals = 0
  interceptRequests(({ url, method }) =>
    method === 'POST' && url.pathname.endsWith('/log_entries') && refusals++ === 0
      ? Response.json({ code: '22001', message: 'value too long' }, { status: 400 })
      : undefined,
  )
  const { rerender } = render(page(LINK, null))
  await screen.findByText('Please start a patrol before scanning checkpoints.')
  rerender(page(LINK))
  await screen.findByText('Failed to record scan. Please try again using the in-app scanner.')
  expect(persistCheckpointLastScanned).not.toHaveBeenCalled()

  rerender(page(LINK, { ...site }))
  await screen.findByText('Checkpoint verified successfully!')
  rerender(page(LINK, { ...site }))
  await waitFor(() => expect(persistCheckpointLastScanned).toHaveBeenCalledOnce())
  expect(await readScans()).toHaveLength(1)
})

it('records nothing for a page that was left open until the next watch', async () => {
  const { rerender } = render(page(LINK, null))
  const later = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 120_000)
  rerender(page(LINK, { ...site }))
  await screen.findByText('Failed to record scan. Please try again using the in-app scanner.')
  later.mockRestore()
  expect(persistCheckpointLastScanned).not.toHaveBeenCalled()
})

it('proves nothing about a checkpoint that asks for a position', async () => {
  const asking = checkpoints.map((checkpoint) => ({ ...checkpoint, gpsVerificationEnabled: true }))
  render(page(LINK, { ...site, checkpoints: asking }))
  await screen.findByText(/^Recorded, not verified: no position/)
  expect(screen.queryByText(/North Gate verified at/)).toBeNull()
  const { metadata } = await readRow<{ metadata: Record<string, unknown> }>(
    "select metadata from log_entries where content like '%(GPS Unverified): North Gate'",
  )
  expect(findScanDoubt(metadata)).toBe('no position')
})
