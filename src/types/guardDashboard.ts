export type GuardDashboardTab = 'overview' | 'shifts' | 'reports' | 'credentials' | 'settings'

/** An officer's own figures over all of their shift reports. */
export interface GuardDashboardStats {
  totalShifts: number
  /** With one decimal. */
  totalHours: number
  /** Milliseconds; null before the first report. */
  lastShiftDate: number | null
  /** Percent, whole. */
  avgCompliance: number
  /** Shifts with a compliance score. */
  ratedShifts?: number
  guardStatus: 'On Patrol' | 'Off Duty' | 'Idle' | 'Incident'
}
