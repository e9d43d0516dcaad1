import type { ReportMediaItem } from '../../../src/types/reportMedia.ts'
import type { StructuredReportData } from '../../../src/types/structuredReport.ts'
import { gatherShiftFacts as gatherFacts } from '../../../src/utils/reports/shiftFacts.ts'
import type { ShiftRecord } from './shiftRecord.ts'

/**
 * The measured facts of a shift; null without its times or its entries. Old entries are deleted long before the report,
 * which must not read then as if nothing had been done.
 */
export function gatherShiftFacts(
  { report, site, entries, path }: ShiftRecord,
  media?: ReportMediaItem[],
): StructuredReportData | null {
  if (!report.shift_start_time || !report.shift_end_time || entries.length === 0) return null
  const shiftEndTime = Date.parse(report.shift_end_time)
  return gatherFacts({
    shiftStartTime: Date.parse(report.shift_start_time),
    shiftEndTime,
    entries: entries.map((entry) => ({ ...entry, timestamp: Date.parse(entry.timestamp) })),
    // Nobody missed a checkpoint that was set up later.
    checkpoints: site?.checkpoints.filter(({ created_at }) => Date.parse(created_at) < shiftEndTime) ?? [],
    locationPingCount: path.length,
    media,
  })
}
