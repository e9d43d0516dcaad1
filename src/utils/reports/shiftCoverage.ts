import { HOUR_MS, MINUTE_MS } from '../../config/constants'
import type { ShiftReport } from '../../types/shiftReport'
import type { CoverageGap, OverlappingShift } from '../../types/siteReport'
import { formatDuration } from '../formatDuration'
import { formatReportDate } from './reportDateTime'
import { UNFINISHED } from './reportState'

const SHORT_SHIFT_HOURS = 0.5
const MIN_GAP_MINUTES = 30
const MAX_TOLD_MINUTES = 120

type Presence = Pick<ShiftReport, 'id' | 'guardName' | 'shiftStartTime' | 'shiftEndTime'>
type Timed<Told extends Presence> = Told & { shiftStartTime: number; shiftEndTime: number }

export function reportDurationHours({ shiftStartTime, shiftEndTime, durationHours }: ShiftReport): number {
  const hasTimes = shiftStartTime !== undefined && shiftEndTime !== undefined && shiftEndTime > shiftStartTime
  return hasTimes ? (shiftEndTime - shiftStartTime) / HOUR_MS : durationHours
}

export function roundToTenth(value: number): number {
  return Math.round(value * 10) / 10
}

/** "35 min" with the unit given, and what nobody counts in minutes as "3h 20m" or "6d 23h". */
export function formatGap(minutes: number, unit: string): string {
  if (minutes <= MAX_TOLD_MINUTES) return `${minutes}${unit}`
  const hours = Math.round(minutes / 60)
  return hours < 24 ? formatDuration(minutes * MINUTE_MS) : `${Math.floor(hours / 24)}d ${hours % 24}h`
}

export function detectOverlappingShifts(reports: ShiftReport[]): OverlappingShift[] {
  const timed = reports.filter(hasTimes)
  return timed.flatMap((one, index) =>
    timed.slice(index + 1).flatMap((other) => {
      const start = Math.max(one.shiftStartTime, other.shiftStartTime)
      const end = Math.min(one.shiftEndTime, other.shiftEndTime)
      const overlapMinutes = Math.round((end - start) / MINUTE_MS)
      const overlap = { ...describeOverlap(one, other), overlapStart: start, overlapEnd: end, overlapMinutes }
      return overlapMinutes > 0 ? [overlap] : []
    }),
  )
}

/** A gap begins where the last of all earlier shifts ended, not only the one before. */
export function detectCoverageGaps(reports: Presence[], minGapMinutes = MIN_GAP_MINUTES): CoverageGap[] {
  const [first, ...rest] = reports.filter(hasTimes).sort((one, other) => one.shiftStartTime - other.shiftStartTime)
  const gaps: CoverageGap[] = []
  let latest = first
  for (const next of rest) {
    if (!latest) break
    const gapMinutes = Math.round((next.shiftStartTime - latest.shiftEndTime) / MINUTE_MS)
    if (gapMinutes >= minGapMinutes) gaps.push(describeGap(latest, next, gapMinutes))
    if (next.shiftEndTime > latest.shiftEndTime) latest = next
  }
  return gaps
}

export function buildIncompleteShiftWarnings(reports: ShiftReport[]): string[] {
  return reports.flatMap((report) => {
    const shift = `${report.guardName}'s shift on ${formatReportDate(report.date)}`
    const hours = reportDurationHours(report)
    return [
      !hasTimes(report) && `${shift} is missing exact time data - overlap detection may be inaccurate`,
      hours < SHORT_SHIFT_HOURS && `${shift} was very short (${hours.toFixed(1)}h) - may be incomplete`,
      report.status === 'PENDING' && `${shift} is pending review`,
      report.summary?.includes(UNFINISHED) && `${shift}: ${UNFINISHED}`,
      report.vcTier === 'UNVERIFIED' && `${shift} has unverified presence data`,
    ].filter((warning) => typeof warning === 'string')
  })
}

export function hasTimes<Told extends Presence>(report: Told): report is Timed<Told> {
  return report.shiftStartTime !== undefined && report.shiftEndTime !== undefined
}

function describeOverlap(one: Timed<Presence>, other: Timed<Presence>) {
  return {
    reportId1: one.id,
    guardName1: one.guardName,
    startTime1: one.shiftStartTime,
    endTime1: one.shiftEndTime,
    reportId2: other.id,
    guardName2: other.guardName,
    startTime2: other.shiftStartTime,
    endTime2: other.shiftEndTime,
  }
}

function describeGap(preceding: Timed<Presence>, following: Timed<Presence>, gapMinutes: number): CoverageGap {
  return {
    gapStart: preceding.shiftEndTime,
    gapEnd: following.shiftStartTime,
    gapMinutes,
    precedingReportId: preceding.id,
    precedingGuardName: preceding.guardName,
    followingReportId: following.id,
    followingGuardName: following.guardName,
  }
}
