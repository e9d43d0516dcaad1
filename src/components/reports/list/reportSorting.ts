import { reportSortTime } from '../../../services/reportService'
import type { ShiftReport } from '../../../types/shiftReport'

export type ReportSort = 'date_desc' | 'date_asc' | 'duration_desc' | 'score_desc'

const COMPARISONS: Record<ReportSort, (one: ShiftReport, other: ShiftReport) => number> = {
  date_desc: (one, other) => reportSortTime(other) - reportSortTime(one),
  date_asc: (one, other) => reportSortTime(one) - reportSortTime(other),
  duration_desc: (one, other) => (other.durationHours ?? 0) - (one.durationHours ?? 0),
  score_desc: (one, other) => (other.complianceScore ?? 0) - (one.complianceScore ?? 0),
}

export function sortReports(reports: ShiftReport[], sort: ReportSort): ShiftReport[] {
  return reports.toSorted(COMPARISONS[sort])
}
