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

/** Where a chosen officer has a successor, nobody may take the post for empty, or the hours for all there are. */
const LACKS_OFFICERS = 'Others worked, too: this report is about chosen officers alone.'

export async function composeReport(type: ScheduledReportType, context: ReportContext): Promise<ReportContent> {
  const content = await COMPOSERS[type](context)
  return context.source.lacksOfficers() ? { ...content, summary: `${LACKS_OFFICERS} ${content.summary}` } : content
}
