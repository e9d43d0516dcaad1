export const GUARD_DASHBOARD_TABS = ['overview', 'shifts', 'reports', 'credentials', 'settings'] as const
export type GuardDashboardTab = (typeof GUARD_DASHBOARD_TABS)[number]

/** An officer's own figures over all of their shift reports. */
export interface GuardDashboardStats {
  totalShifts: number
  /** With one decimal. */
  totalHours: number
  /** Milliseconds; null before the first report. */
  lastShiftDate: number | null
  /** Percent, whole. */
  avgCompliance: number
  guardStatus: 'On Patrol' | 'Off Duty' | 'Idle' | 'Incident'
}
