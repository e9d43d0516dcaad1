import { expect, it } from 'vitest'
import { recallGuardDashboard, rememberGuardDashboard } from './guardDashboardService'

it('recalls what the home showed last, but nothing that it could not draw', () => {
  const figures = {
    totalShifts: 3,
    totalHours: 24,
    lastShiftDate: null,
    avgCompliance: 90,
    guardStatus: 'Off Duty' as const,
  }
  rememberGuardDashboard('officer', { organizationName: 'Harborline Security', loadedAt: 1 })
  rememberGuardDashboard('officer', { stats: figures })
  const shown = { organizationName: 'Harborline Security', loadedAt: 1, stats: figures }
  expect(recallGuardDashboard('officer')).toEqual(shown)
  const foreign = { ...shown, stats: { ...figures, totalHours: { day: 8, night: 16 } } }
  localStorage.setItem('tq_guard_dashboard:officer', JSON.stringify(foreign))
  expect(recallGuardDashboard('officer')).toEqual({})
})
