import type { LogEntryType } from './log'
import type { ReportMediaItem } from './reportMedia'

/** The measured facts of one shift; times in milliseconds. */
export interface StructuredReportData {
  shiftStartTime: number
  shiftEndTime: number
  /** One for each checkpoint scanned. */
  checkpoints: ReportCheckpointScan[]
  totalCheckpointsExpected: number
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

export interface ReportIncident {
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
