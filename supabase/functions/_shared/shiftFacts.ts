import type { ReportMediaItem } from '../../../src/types/reportMedia.ts'
import type { StructuredReportData } from '../../../src/types/structuredReport.ts'
import { gatherShiftFacts as gatherFacts } from '../../../src/utils/reports/shiftFacts.ts'
import type { ReportRow, ShiftRecord } from './shiftRecord.ts'

/** The measured facts of a shift, whose times may have been corrected since. */
export function gatherShiftFacts(
  { shift, entries, path }: ShiftRecord,
  start: string,
  end: string,
  media?: ReportMediaItem[],
  reportedAt?: string,
): StructuredReportData {
  return gatherFacts({
    shiftStartTime: Date.parse(start),
    shiftEndTime: Date.parse(end),
    entries: entries.map(({ created_at, ...entry }) => ({
      ...entry,
      timestamp: Date.parse(entry.timestamp),
      receivedAt: Date.parse(created_at),
    })),
    checkpoints: shift.checkpoints.map(({ required_cadence_min, has_new_cadence, ...checkpoint }) => ({
      ...checkpoint,
      hasNewCadence: has_new_cadence,
      requiredCadenceMin: required_cadence_min ?? undefined,
    })),
    locationPingCount: path.length,
    media,
    reportedAt: reportedAt ? Date.parse(reportedAt) : undefined,
  })
}

/**
 * Those that a report tells; null without its times or its entries. Old entries are deleted long before the report, which
 * must not read then as if nothing had been done.
 */
export function gatherReportFacts(
  { shift_start_time: start, shift_end_time: end, created_at: reportedAt }: ReportRow,
  record: ShiftRecord,
  media?: ReportMediaItem[],
): StructuredReportData | null {
  return start && end && record.entries.length > 0 ? gatherShiftFacts(record, start, end, media, reportedAt) : null
}
