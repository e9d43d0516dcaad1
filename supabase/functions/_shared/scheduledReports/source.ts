import type { SupabaseClient } from '@supabase/supabase-js'
import { chooseTimeZone } from '../reportClock.ts'
import { readLateIncidents } from './lateIncidents.ts'
import { readOpenShifts } from './openShifts.ts'
import type { ReportPeriod } from './period.ts'
import type { Incident, Shift } from './records.ts'
import type { ScheduleRow } from './schedule.ts'
import type { ReportScope } from './scope.ts'
import { readCorrections, readNewShifts, readQuietSites } from './shifts.ts'
import { readStillWaiting, readWorkedTimes } from './workedTimes.ts'

export type ReportSource = ReturnType<typeof createReportSource>

/**
 * Reads what the schedule asks for: its agency's records of the period, of its sites and officers. Everything is told once,
 * each shift with all that it holds. One that was still under way when its own mail was due, or waited on a phone, is in
 * the next, and so is an incident that came later than its shift's report. Of chosen sites, clients read only the shifts
 * for them.
 */
export function createReportSource(
  client: SupabaseClient,
  schedule: ScheduleRow,
  period: ReportPeriod,
  isForClients = true,
) {
  const usualZone = chooseTimeZone(schedule.timezone)
  const scope: ReportScope = {
    client,
    schedule,
    period,
    isForClients,
    usualZone,
    hasLeftOut: false,
    lacksOfficers: false,
  }
  let newShifts: Promise<Shift[]> | undefined
  const source = {
    readShifts(): Promise<Shift[]> {
      newShifts ??= readNewShifts(scope)
      return newShifts
    },
    readCorrections: () => readCorrections(scope),
    async readIncidents(): Promise<Incident[]> {
      const [shifts, late] = await Promise.all([source.readShifts(), readLateIncidents(scope)])
      return [...shifts.flatMap(({ incidents }) => incidents), ...late].sort((one, other) => one.time - other.time)
    },
    readWorkedTimes: () => readWorkedTimes(scope),
    readStillWaiting: () => readStillWaiting(scope),
    readQuietSites: (shifts: Shift[]) => readQuietSites(scope, shifts),
    readOpenShifts: (isForPayroll = false) => readOpenShifts(scope, isForPayroll),
    async hasNews(): Promise<boolean> {
      if (schedule.report_type === 'payroll_report') {
        return (await readWorkedTimes(scope)).some(({ hours, approvedHours }) => hours !== 0 || approvedHours !== 0)
      }
      const news = await Promise.all([source.readShifts(), readCorrections(scope), source.readIncidents()])
      return news.some(({ length }) => length > 0)
    },
    /** Whether what was read so far lacks shifts for another client. */
    hasLeftOut: () => scope.hasLeftOut,
    /** Whether it lacks what others than the chosen officers did. */
    lacksOfficers: () => scope.lacksOfficers,
  }
  return source
}
