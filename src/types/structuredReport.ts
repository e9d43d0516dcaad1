import type { LogEntryType } from './log'
import type { ReportMediaItem } from './reportMedia'

/** The measured facts of one shift; times in milliseconds. */
export interface StructuredReportData {
  shiftStartTime: number
  shiftEndTime: number
  /** One for each checkpoint scanned. */
  checkpoints: ReportCheckpointScan[]
  totalCheckpointsExpected: number
  /** One for each checkpoint of the site, the missed ones included; absent where only the scans are known. */
  visits?: CheckpointVisits[]
  incidents: ReportIncident[]
  activityTimeline: ReportActivity[]
  imageCount: number
  locationPingCount: number
}

export interface ReportCheckpointScan {
  name: string
  /** "QR", "NFC" or "GPS". */
  scanMethod: string
  timestamp: number
  verified: boolean
}

export interface CheckpointVisits {
  name: string
  scanMethod: string
  /** One place for each round of the shift; null where the round left the checkpoint out. */
  rounds: ({ timestamp: number; verified: boolean } | null)[]
}

export interface ReportIncident {
  /** Its timeline entry, with which the ids of its photos begin. */
  id?: string
  timestamp: number
  category: string
  severity: string
  description: string
  actionTaken?: string
}

export interface ReportActivity {
  timestamp: number
  type: LogEntryType
  content: string
  metadata?: Record<string, unknown>
  media?: ReportMediaItem[]
}
