import { renderHook, waitFor } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { useAuth } from '../../providers/AuthProvider'
import { fetchActiveGuards } from '../../services/activeGuardService'
import { fetchIncidents } from '../../services/incidentService'
import type { ActiveGuard } from '../../types/guard'
import { usePersonnelSync } from './usePersonnelSync'

vi.mock('../../providers/AuthProvider')
vi.mock('../../controllers/useGuardPresence', () => ({ useGuardPresence: () => ({ onlineGuards: [] }) }))
vi.mock('../../services/backend/tableChanges', () => ({ watchTable: vi.fn(() => () => {}) }))
vi.mock('../../services/activeGuardService')
vi.mock('../../services/incidentService')

it('shows who has called for help, as Live Ops does', async () => {
  const shiftStartTime = Date.now() - 3_600_000
  const patrols = { status: 'ON_PATROL', assignedRoute: 'Mill', shiftStartTime, batteryLevel: null } as const
  const guards: ActiveGuard[] = ['ann', 'bob'].map((id) => ({ ...patrols, id, name: id }))
  vi.mocked(useAuth).mockReturnValue({ currentUser: { organizationId: 'agency' }, dbConnected: true } as never)
  vi.mocked(fetchActiveGuards).mockResolvedValue(guards)
  const call = { guardId: 'ann', timestamp: Date.now(), severity: 'CRITICAL', reviewed: false }
  vi.mocked(fetchIncidents).mockResolvedValue({ incidents: [call as never], totalCount: 1 })

  const lists = { reloadTimesheets: vi.fn(), reloadInvitations: vi.fn() }
  const { result } = renderHook(() => usePersonnelSync(lists))
  await waitFor(() => expect(result.current.dutyByUser.get('bob')?.status).toBe('ON_PATROL'))
  await waitFor(() => expect(result.current.dutyByUser.get('ann')?.status).toBe('INCIDENT'))
})
