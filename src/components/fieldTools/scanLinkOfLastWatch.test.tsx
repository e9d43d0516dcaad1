import { cleanup, render, renderHook, screen, waitFor } from '@testing-library/react'
import type { ReactNode } from 'react'
import { MemoryRouter } from 'react-router'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { AuthContext } from '../../providers/AuthProvider'
import { DataContext, type DataContextValue } from '../../providers/DataProvider'
import { NavigationProvider } from '../../providers/NavigationProvider'
import { PatrolProvider, usePatrol } from '../../providers/PatrolProvider'
import { ToastProvider } from '../../providers/ToastProvider'
import { endPatrol, startPatrol } from '../../services/guardService'
import { completeShift } from '../../services/shiftService'
import { backend, interceptRequests, signIn } from '../../testing/backend'
import { findPerson, readRow } from '../../testing/rows'
import type { AuthContextValue } from '../../types/auth'
import { UserRole } from '../../types/user'
import { ScanHandler } from './ScanHandler'

vi.mock('../../services/haptics')

await signIn('officer')
const officer = await findPerson('officer')
const gate = await readRow<{ id: string; name: string; site_id: string }>(
  'select c.id, c.name, c.site_id from checkpoints c join sites s on s.id = c.site_id where s.organization_id = $1 limit 1',
  [officer.organizationId],
)
const guardCard = {
  number: 'G1',
  type: 'UNARMED',
  frontImage: 'f.jpg',
  validationStatus: 'validated',
  expiration: 9e15,
}
const currentUser = { ...officer, name: 'Ruben Castillo', role: 'GUARD', guardCard }
const auth = { currentUser, dbConnected: true } as unknown as AuthContextValue
const data = { sites: [], refreshData: async () => {}, setUsers: () => {} } as unknown as DataContextValue

function Providers({ children }: { children: ReactNode }) {
  return (
    <ToastProvider>
      <AuthContext value={auth}>
        <DataContext value={data}>
          <NavigationProvider>
            <PatrolProvider>{children}</PatrolProvider>
          </NavigationProvider>
        </DataContext>
      </AuthContext>
    </ToastProvider>
  )
}

beforeEach(async () => {
  await signIn('officer')
  for (const table of ['guards', 'shifts', 'time_logs', 'log_entries']) await backend.sql(`delete from ${table}`)
})
afterEach(() => {
  cleanup()
  interceptRequests(null)
  localStorage.clear()
})

const begin = (shiftId: string) =>
  startPatrol(officer.id, gate.site_id, 'Harbor', UserRole.GUARD, officer.organizationId, shiftId)
const end = async (shiftId: string) => {
  await completeShift(shiftId)
  await endPatrol(officer.id, officer.organizationId)
}
/** The browser that the phone's camera opens has last seen this watch. */
async function readLabelOnLastWatch() {
  const last = crypto.randomUUID()
  expect(await begin(last)).toMatchObject({ success: true })
  const page = renderHook(usePatrol, { wrapper: Providers })
  await waitFor(() => expect(page.result.current.shiftId).toBe(last), { timeout: 15_000 })
  cleanup()
  // In the installed app.
  await end(last)
  return last
}
const openLabel = () =>
  render(
    <MemoryRouter initialEntries={[`/scan?cp=${gate.id}&site=${gate.site_id}&name=Gate`]}>
      <Providers>
        <ScanHandler />
      </Providers>
    </MemoryRouter>,
  )
const readScans = () => backend.sql<{ shift_id: string }>("select shift_id from log_entries where type = 'SCAN'")

it('belongs to the watch that runs, not to the last one that this browser knows', async () => {
  await readLabelOnLastWatch()
  const next = crypto.randomUUID()
  expect(await begin(next)).toMatchObject({ success: true })
  openLabel()
  await screen.findByText('Checkpoint verified successfully!', undefined, { timeout: 15_000 })
  expect(await readScans()).toEqual([{ shift_id: next }])
})

it('counts for no watch that is over', async () => {
  await readLabelOnLastWatch()
  openLabel()
  await screen.findByText('Please start a patrol before scanning checkpoints.', undefined, { timeout: 15_000 })
  expect(await readScans()).toEqual([])
})
