/** How long an organisation keeps its data. */
export interface DataRetentionSettings {
  enabled: boolean
  logEntriesDays: number
  locationPingsDays: number
  shiftReportsDays: number
  auditLogsDays: number
  autoDelete: boolean
  archiveBeforeDelete: boolean
  /** ISO time. */
  lastCleanupAt?: string
  gdprCompliant: boolean
  ccpaCompliant: boolean
}

/** A cleanup run or a request for deletion; times in milliseconds. */
export interface DataRetentionJob {
  id: string
  organizationId: string
  jobType: string
  status: 'pending' | 'running' | 'completed' | 'failed'
  recordsProcessed: number
  recordsDeleted: number
  recordsArchived: number
  retentionSettings: DataRetentionSettings
  startedAt?: number
  completedAt?: number
  errorMessage?: string
  requestedBy?: string
  requestType?: string
  affectedUserId?: string
  createdAt: number
}

export interface DataStatistics {
  logEntries: { total: number; olderThan30Days: number; olderThan90Days: number }
  locationPings: { total: number; olderThan30Days: number; olderThan90Days: number }
  shiftReports: { total: number; olderThan90Days: number; olderThan365Days: number }
}
