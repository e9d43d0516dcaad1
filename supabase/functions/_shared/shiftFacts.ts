import type { ReportMediaItem } from '../../../src/types/reportMedia.ts'
import type { ReportActivity, ReportCheckpointScan, StructuredReportData } from '../../../src/types/structuredReport.ts'
import type { EntryRow, ShiftRecord } from './shiftRecord.ts'

/** The machine's own remarks are not the officer's activity, and pictures stand among the media. */
const NO_ACTIVITY = new Set(['IMAGE', 'ANALYSIS'])

/**
 * The measured facts of a shift; null without its times or its entries. Old entries are deleted long before the report,
 * which must not read then as if nothing had been done.
 */
export function gatherShiftFacts(
  { report, site, entries, path }: ShiftRecord,
  media: (ReportMediaItem & { entryId: string })[] = [],
): StructuredReportData | null {
  if (!report.shift_start_time || !report.shift_end_time || entries.length === 0) return null
  const checkpoints = gatherScans(entries)
  return {
    shiftStartTime: Date.parse(report.shift_start_time),
    shiftEndTime: Date.parse(report.shift_end_time),
    checkpoints,
    totalCheckpointsExpected: Math.max(checkpoints.length, site?.checkpoints.length ?? 0),
    incidents: entries
      .filter(({ type }) => type === 'INCIDENT')
      .map(({ timestamp, content, metadata }) => ({
        timestamp: Date.parse(timestamp),
        category: readText(metadata, 'category') ?? 'GENERAL',
        severity: readText(metadata, 'severity') ?? 'LOW',
        description: readText(metadata, 'description') ?? content,
        actionTaken: readText(metadata, 'actionTaken'),
      })),
    activityTimeline: entries.filter(({ type }) => !NO_ACTIVITY.has(type)).map((entry) => toActivity(entry, media)),
    imageCount: entries.filter(({ type }) => type === 'IMAGE').length,
    locationPingCount: path.length,
  }
}

/** One for each checkpoint: its first scan that proved the place, else its first. */
function gatherScans(entries: EntryRow[]): ReportCheckpointScan[] {
  const scans = new Map<string, ReportCheckpointScan>()
  for (const { type, content, timestamp, metadata } of entries) {
    if (type !== 'SCAN') continue
    const name = readText(metadata, 'checkpointName') ?? content.replace(/^Verified Checkpoint:\s*/i, '')
    const key = readText(metadata, 'checkpointId') ?? name.toLowerCase()
    const verified = metadata?.scanVerified !== false
    if (scans.get(key)?.verified || (scans.has(key) && !verified)) continue
    scans.set(key, {
      name,
      scanMethod: readText(metadata, 'scanMethod') ?? 'QR',
      timestamp: Date.parse(timestamp),
      verified,
    })
  }
  return [...scans.values()].sort((one, other) => one.timestamp - other.timestamp)
}

function toActivity(entry: EntryRow, media: (ReportMediaItem & { entryId: string })[]): ReportActivity {
  const action = readText(entry.metadata, 'action')
  const own = media.filter(({ entryId }) => entryId === entry.id)
  return {
    timestamp: Date.parse(entry.timestamp),
    type: entry.type as ReportActivity['type'],
    content: entry.content,
    metadata: action ? { action } : undefined,
    media: own.length > 0 ? own : undefined,
  }
}

function readText(metadata: EntryRow['metadata'], key: string): string | undefined {
  const value = metadata?.[key]
  return typeof value === 'string' && value ? value : undefined
}
