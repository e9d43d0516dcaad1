import type { LogEntryType } from './log'
import type { ReportMediaItem } from './reportMedia'

/** The measured facts of one shift; times in milliseconds. */
export interface StructuredReportData {
  shiftStartTime: number
  shiftEndTime: number
  /** One for each checkpoint scanned. */
  checkpoints: ReportCheckpointScan[]
  /** By the officer, or by colleagues who shared the rounds. */
  totalCheckpointsVisited: number
  totalCheckpointsExpected: number
  /** 0 to 100; absent where the shift had no checkpoints, or colleagues scanned them all. */
  complianceScore?: number
  /** One for each checkpoint that the officer scanned, or nobody. */
  visits: CheckpointVisits[]
  /** The names of those that colleagues on the same watch scanned, too or alone; absent where there are none. */
  scannedByColleagues?: string[]
  /** When one of them did so last. */
  lastColleagueScanAt?: number
  /** Whether each checkpoint was scanned as often as the site asks for; absent where nobody can say. */
  isCadenceKept?: boolean
  /** Of the checkpoints that were visited, but not as often as the site asks for. */
  longestPause?: { name: string; ms: number }
  incidents: ReportIncident[]
  /** Absent where colleagues at the site reported none. */
  colleagueIncidentCount?: number
  activityTimeline: ReportActivity[]
  /** Photos and videos. */
  imageCount: number
  /** Some of them are still on the officer's phone. */
  isUploadPending?: boolean
  locationPingCount: number
  /** Scans, incidents and observations that came in after the report; absent where none did. */
  lateEntries?: LateEntry[]
}

export interface LateEntry {
  timestamp: number
  receivedAt: number
  content: string
}

/** One reading of a checkpoint. */
export interface CheckpointVisit {
  timestamp: number
  /** Whether it proved the place. Others count all the same. */
  verified: boolean
  /** Why it did not. */
  doubt?: string
}

export interface ReportCheckpointScan extends CheckpointVisit {
  name: string
  /** "QR", "NFC" or "GPS". */
  scanMethod: string
}

export interface CheckpointVisits {
  name: string
  scanMethod: string
  /** One place for each round of the shift; empty where the round left the checkpoint out. */
  rounds: CheckpointVisit[][]
}

export interface ReportIncident {
  /** Its timeline entry, with which the ids of its photos begin. */
  id?: string
  timestamp: number
  category: string
  severity: string
  description: string
  actionTaken?: string
  /** Some of its photos or videos are still on the officer's phone. */
  isUploadPending?: boolean
  /** By the office. */
  isReviewed?: boolean
}

export interface ReportActivity {
  timestamp: number
  type: LogEntryType
  content: string
  metadata?: Record<string, unknown>
  media?: ReportMediaItem[]
}
