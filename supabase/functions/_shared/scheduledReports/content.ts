import type { ScheduledReportType } from '../../../../src/types/scheduledReport.ts'
import type { BarChart, FactTable, KeyFigure } from '../figures.ts'
import { composeCompliance } from './compliance.ts'
import { composeIncidents } from './incidents.ts'
import { composePayroll } from './payroll.ts'
import { composePerformance } from './performance.ts'
import type { ReportPeriod } from './period.ts'
import { composeShiftSummary } from './shiftSummary.ts'
import type { ReportSource } from './source.ts'

/** What a report says, for mail and paper alike. */
export interface ReportContent {
  /** The result in words. */
  summary: string
  figures: KeyFigure[]
  chart: BarChart
  tables: FactTable[]
  /** Of the sites whose times it tells, if any. */
  timeZones?: string[]
  /** Of a payroll, the hours that it tells for the first time. */
  toldHours?: string[]
  /** Kept with the delivery. */
  metrics: Record<string, number | null>
}

export interface ReportContext {
  source: ReportSource
  period: ReportPeriod
}

const COMPOSERS: Record<ScheduledReportType, (context: ReportContext) => Promise<ReportContent>> = {
  shift_summary: composeShiftSummary,
  compliance_report: composeCompliance,
  incident_report: composeIncidents,
  performance_report: composePerformance,
  payroll_report: composePayroll,
}

export function composeReport(type: ScheduledReportType, context: ReportContext): Promise<ReportContent> {
  return COMPOSERS[type](context)
}
