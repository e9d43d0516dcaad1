import type { ReportMediaItem } from '../../../src/types/reportMedia.ts'
import type { StructuredReportData } from '../../../src/types/structuredReport.ts'
import { UNFINISHED } from '../../../src/utils/reports/reportState.ts'
import { gatherShiftFacts as gatherFacts, type ShiftFactsInput } from '../../../src/utils/reports/shiftFacts.ts'
import type { ReportRow, ShiftRecord } from './shiftRecord.ts'

/** The measured facts of a shift, whose times may have been corrected since. */
export function gatherShiftFacts(
  { shift, entries, path, colleagueIncidentCount }: ShiftRecord,
  start: string,
  end: string,
  more: Pick<ShiftFactsInput, 'media' | 'reportedAt' | 'isUnfinished'> = {},
): StructuredReportData {
  return gatherFacts({
    ...more,
    shiftStartTime: Date.parse(start),
    shiftEndTime: Date.parse(end),
    entries: entries.map(({ created_at, later_notes, ...entry }) => ({
      ...entry,
      timestamp: Date.parse(entry.timestamp),
      receivedAt: Date.parse(created_at),
      laterNotes: later_notes,
    })),
    checkpoints: shift.checkpoints.map(({ required_cadence_min, has_new_cadence, ...checkpoint }) => ({
      ...checkpoint,
      hasNewCadence: has_new_cadence,
      requiredCadenceMin: required_cadence_min ?? undefined,
    })),
    locationPingCount: path.length,
    colleagueIncidentCount,
  })
}

/**
 * Those that a report tells; null without its times or its entries. Old entries are deleted long before the report, which
 * must not read then as if nothing had been done.
 */
export function gatherReportFacts(
  { shift_start_time: start, shift_end_time: end, created_at, summary }: ReportRow,
  record: ShiftRecord,
  media?: ReportMediaItem[],
): StructuredReportData | null {
  if (!start || !end || record.entries.length === 0) return null
  const isUnfinished = summary.includes(UNFINISHED)
  return gatherShiftFacts(record, start, end, { media, reportedAt: Date.parse(created_at), isUnfinished })
}
