import type { ReportMediaItem } from '../../types/reportMedia'
import type { ReportActivity, ReportCheckpointScan, StructuredReportData } from '../../types/structuredReport'
// The backend's functions read this file too, and their runtime wants the endings.
import { type CheckpointScan, gatherVisits } from './patrolRounds.ts'

export interface ShiftFactsInput {
  shiftStartTime: number
  shiftEndTime: number
  /** Oldest first. */
  entries: ShiftEntry[]
  /** Those of the site. */
  checkpoints: { id: string; name: string; type?: string }[]
  locationPingCount: number
  media?: ReportMediaItem[]
}

interface ShiftEntry {
  id: string
  type: string
  content: string
  timestamp: number
  metadata?: Record<string, unknown> | null
}

/** Talk and the machine's own remarks are not the officer's activity, and pictures stand among the media. */
const NO_ACTIVITY = new Set(['CHAT', 'IMAGE', 'ANALYSIS'])

/** The measured facts of a shift, from what its officer recorded. */
export function gatherShiftFacts(input: ShiftFactsInput): StructuredReportData {
  const { shiftStartTime, shiftEndTime, entries, locationPingCount, media = [] } = input
  const ofType = (type: string) => entries.filter((entry) => entry.type === type)
  const scans = ofType('SCAN').map(readScan)
  const checkpoints = selectFirstScans(scans)
  return {
    shiftStartTime,
    shiftEndTime,
    checkpoints,
    totalCheckpointsExpected: Math.max(checkpoints.length, input.checkpoints.length),
    visits: gatherVisits(
      scans,
      input.checkpoints.map(({ id, name, type = 'QR' }) => {
        // Scans that waited on a phone may have lost their checkpoint's id.
        const named = scans.find((scan) => scan.key === id || scan.key === name.toLowerCase())
        return { key: named?.key ?? id, name, scanMethod: named?.scanMethod ?? type }
      }),
    ),
    incidents: ofType('INCIDENT').map(({ id, timestamp, content, metadata }) => ({
      id,
      timestamp,
      category: readText(metadata, 'category') ?? 'GENERAL',
      severity: readText(metadata, 'severity') ?? 'LOW',
      description: readText(metadata, 'description') ?? content,
      actionTaken: readText(metadata, 'actionTaken'),
    })),
    activityTimeline: entries.filter(({ type }) => !NO_ACTIVITY.has(type)).map((entry) => toActivity(entry, media)),
    imageCount: ofType('IMAGE').length,
    locationPingCount,
  }
}

function readScan({ content, timestamp, metadata }: ShiftEntry): CheckpointScan {
  const name =
    readText(metadata, 'checkpointName') ?? (/Verified Checkpoint:\s*(.+)$/i.exec(content)?.[1]?.trim() || 'Unknown')
  return {
    key: readText(metadata, 'checkpointId') ?? name.toLowerCase(),
    name,
    scanMethod: readText(metadata, 'scanMethod') ?? 'QR',
    timestamp,
    verified: metadata?.scanVerified !== false,
  }
}

/** One for each checkpoint: its first scan that proved the place, else its first. */
function selectFirstScans(scans: CheckpointScan[]): ReportCheckpointScan[] {
  const first = new Map<string, CheckpointScan>()
  for (const scan of scans) {
    const known = first.get(scan.key)
    if (!known || (scan.verified && !known.verified)) first.set(scan.key, scan)
  }
  return [...first.values()].sort((one, other) => one.timestamp - other.timestamp).map(({ key: _, ...scan }) => scan)
}

function toActivity({ id, timestamp, type, content, metadata }: ShiftEntry, media: ReportMediaItem[]): ReportActivity {
  const action = readText(metadata, 'action')
  const own = media.filter((item) => item.id.startsWith(`${id}-`))
  return {
    timestamp,
    type: type as ReportActivity['type'],
    content,
    metadata: action ? { action } : undefined,
    media: own.length > 0 ? own : undefined,
  }
}

function readText(metadata: ShiftEntry['metadata'], key: string): string | undefined {
  const value = metadata?.[key]
  return typeof value === 'string' && value ? value : undefined
}
