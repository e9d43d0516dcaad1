import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { MemoryRouter } from 'react-router'
import { afterEach, expect, it, vi } from 'vitest'
import { ToastProvider } from '../../../providers/ToastProvider'
import { isSilenceTold } from '../../../services/alerts/adminAlertInbox'
import { fetchIncidents } from '../../../services/incidentService'
import type { ActiveGuard } from '../../../types/guard'
import type { IncidentRecord } from '../../../types/incident'
import { ActivePersonnel } from './ActivePersonnel'
import type { useLiveGuards } from './useLiveGuards'
import { useOpenIncidents } from './useOpenIncidents'

vi.mock('../../../services/alerts/adminAlertInbox')
vi.mock('../../../services/incidentService')
vi.mock('../../../services/guardService')

afterEach(cleanup)

type Live = ReturnType<typeof useLiveGuards>
const HOUR_MS = 3_600_000
const live = { loadError: null, isLoading: false, remove: vi.fn(), reload: vi.fn() }
const officer = (name: string, more: Partial<ActiveGuard> = {}): ActiveGuard => ({
  ...{ id: name, name, status: 'ON_PATROL', assignedRoute: 'Mill', batteryLevel: 80 },
  ...{ heardAt: Date.now(), shiftStartTime: Date.now() - 8 * HOUR_MS },
  ...more,
})

function Board({ guards }: { guards: ActiveGuard[] }) {
  const shown = useOpenIncidents('org', guards)
  const parts = { title: 'On duty', organizationId: 'org', isFiltered: false, onClearFilter() {}, onLinked() {} }
  return <ActivePersonnel {...parts} live={{ ...live, guards } as unknown as Live} guards={shown} />
}
const open = (...guards: ActiveGuard[]) =>
  render(
    <MemoryRouter initialEntries={['/dashboard?officer=Ann']}>
      <ToastProvider>
        <Board guards={guards} />
      </ToastProvider>
    </MemoryRouter>,
  )
const row = (name: string) => screen.getByRole('button', { name: new RegExp(`^${name}`) })

it('tells without a press whose phone is silent or nearly empty, and who has an open severe incident', async () => {
  const incident = { severity: 'CRITICAL', reviewed: false, timestamp: Date.now() - HOUR_MS }
  const incidents = [
    { ...incident, guardId: 'Cem' },
    { ...incident, guardId: 'Ann', reviewed: true },
    { ...incident, guardId: 'Bob', timestamp: Date.now() - 9 * HOUR_MS },
  ] as IncidentRecord[]
  vi.mocked(fetchIncidents).mockResolvedValue({ incidents, totalCount: 3 })
  open(officer('Ann'), officer('Bob', { heardAt: Date.now() - 2 * HOUR_MS }), officer('Cem', { batteryLevel: 7 }))
  await waitFor(() => expect(row('Cem').textContent).toMatch(/7%INCIDENT$/))
  expect(row('Bob').textContent).toMatch(/Phone silent for 2h 0m$/)
  expect(row('Ann').textContent).toMatch(/8h 0m$/)
  expect(row('Ann').getAttribute('aria-expanded'), 'asked for by the address').toBe('true')
})

it('says that whoever has called for help is on patrol no more', async () => {
  open(officer('Cem'))
  await screen.findByText('Not on Patrol')
})

it('warns whoever ends the patrol of a silent phone, unless its silence was told', async () => {
  const end = async (isTold: boolean) => {
    vi.mocked(isSilenceTold).mockResolvedValue(isTold)
    open(officer('Ann', { heardAt: Date.now() - 2 * HOUR_MS }))
    fireEvent.click(await screen.findByRole('button', { name: 'End Patrol' }))
    fireEvent.click(await screen.findByRole('button', { name: 'End Watch' }))
    const notice = (await screen.findByText(/Ann was taken off patrol/)).textContent
    cleanup()
    return notice
  }
  expect(await end(false)).toMatch(/Make sure that Ann is safe/)
  expect(await end(true)).not.toMatch(/Make sure/)
})
