import { DAY_MS } from '../../../config/constants'
import type { ShiftReport } from '../../../types/shiftReport'
import { averageCompliance } from '../../../utils/reports/compliance'

const MONTH_MS = 30 * DAY_MS
const GROUP_SIZE = 5
const MIN_GROUP_SIZE = 2
const NOTABLE_POINTS = 5

export interface ReportStats {
  avgCompliance: number | null
  /** Reports with a compliance score. */
  rated: number
  totalShifts30d: number
  vcTrend: 'up' | 'down' | 'flat'
  /** How many of the newest reports in a row had nothing to clear up. */
  streak: number
}

/** Of reports that come newest first. */
export function computeReportStats(reports: ShiftReport[], now: number): ReportStats {
  const firstUnclean = reports.findIndex(({ status }) => status !== 'COMPLETED')
  return {
    avgCompliance: averageCompliance(reports),
    rated: reports.filter(({ complianceScore }) => complianceScore !== null).length,
    totalShifts30d: reports.filter(({ date }) => date >= now - MONTH_MS).length,
    vcTrend: findTrend(reports.map(({ verificationConfidence }) => verificationConfidence ?? 0)),
    streak: firstUnclean < 0 ? reports.length : firstUnclean,
  }
}

/** The last five reports against the five before them. */
function findTrend(scores: number[]): ReportStats['vcTrend'] {
  const recent = scores.slice(0, GROUP_SIZE)
  const previous = scores.slice(GROUP_SIZE, 2 * GROUP_SIZE)
  if (previous.length < MIN_GROUP_SIZE) return 'flat'
  const change = average(recent) - average(previous)
  if (change > NOTABLE_POINTS) return 'up'
  return change < -NOTABLE_POINTS ? 'down' : 'flat'
}

function average(numbers: number[]): number {
  return numbers.reduce((total, number) => total + number, 0) / (numbers.length || 1)
}
