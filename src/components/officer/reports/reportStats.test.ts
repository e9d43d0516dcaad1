import { expect, test } from 'vitest'
import type { ShiftReport, ShiftReportStatus } from '../../../types/shiftReport'
import { computeReportStats } from './reportStats'

const NOW = Date.UTC(2026, 2, 31, 12)
const DAY = 86_400_000

function makeReports(...given: [confidence: number | null, compliance: number | null, status?: ShiftReportStatus][]) {
  return given.map(([verificationConfidence, complianceScore, status = 'COMPLETED'], index) => ({
    date: NOW - index * DAY,
    verificationConfidence,
    complianceScore,
    status,
  })) as ShiftReport[]
}

test('half points round up, a shift without checkpoints does not count, and the streak ends at the first open report', () => {
  const reports = makeReports([80, 90], [80, 91], [80, 90, 'PENDING'], [80, 91])
  expect(computeReportStats(reports, NOW)).toEqual({
    avgCompliance: 91,
    rated: 4,
    totalShifts30d: 4,
    vcTrend: 'flat',
    streak: 2,
  })
  expect(computeReportStats(makeReports([80, null], [80, 90]), NOW)).toMatchObject({ avgCompliance: 90, rated: 1 })
})

test('a trend needs two reports before the last five, and more than five points', () => {
  const recent = Array.from({ length: 5 }, (): [number, number] => [90, 100])
  const trend = (...earlier: (number | null)[]) =>
    computeReportStats(makeReports(...recent, ...earlier.map((c): [number | null, number] => [c, 100])), NOW).vcTrend
  expect(trend(10)).toBe('flat')
  expect(trend(85, 85)).toBe('flat')
  expect(trend(84, 84)).toBe('up')
  expect(trend(96, 96)).toBe('down')
})
