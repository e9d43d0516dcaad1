export const REPORT_TYPE_LABELS = {
  shift_summary: 'Shift Summary',
  compliance_report: 'Compliance Report',
  incident_report: 'Incident Report',
  performance_report: 'Performance Report',
  payroll_report: 'Payroll Report',
} as const
export type ScheduledReportType = keyof typeof REPORT_TYPE_LABELS

export const FREQUENCY_LABELS = { daily: 'Daily', weekly: 'Weekly', monthly: 'Monthly' } as const
export type ReportFrequency = keyof typeof FREQUENCY_LABELS

/** By the number of the weekday. */
export const DAY_OF_WEEK_LABELS = ['Sunday', 'Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday']

/** A chosen site that was deleted, with whom it was guarded for. */
export interface LeftSite {
  site_id: string
  client_id: string | null
  client_name: string | null
}

/** A report that the backend mails on its own; times as ISO texts. */
export interface ScheduledReport {
  id: string
  organizationId: string
  name: string
  reportType: ScheduledReportType
  frequency: ReportFrequency
  recipients: string[]
  includePdf: boolean
  includeCharts: boolean
  /** Null for all sites. */
  siteIds: string[] | null
  leftSites: LeftSite[]
  /** It has stopped with the last of them. */
  hasOnlyDeletedSites: boolean
  /** Null for all officers. */
  guardIds: string[] | null
  /** 0 is Sunday. */
  dayOfWeek: number
  dayOfMonth: number
  hourOfDay: number
  timezone: string
  isActive: boolean
  /** Why the backend has stopped it, as a sentence. */
  stopReason: string | null
  lastSentAt: string | null
  nextScheduledAt: string | null
  /** What is to be said of a delivery that was given up. */
  failure: string | null
  sendCount: number
  createdAt: string
  updatedAt: string
  createdBy: string | null
}

/** What both the app and the functions read of a row of `scheduled_reports`. */
export interface ScheduleColumns {
  id: string
  organization_id: string
  created_by: string | null
  name: string
  report_type: ScheduledReportType
  frequency: ReportFrequency
  recipients: string[] | null
  include_pdf: boolean
  include_charts: boolean
  site_ids: string[] | null
  left_sites: LeftSite[]
  guard_ids: string[] | null
  day_of_week: number
  timezone: string
  next_scheduled_at: string | null
  send_count: number
}

type ScheduleChoices = Pick<
  ScheduledReport,
  'includePdf' | 'includeCharts' | 'siteIds' | 'guardIds' | 'dayOfWeek' | 'dayOfMonth' | 'hourOfDay' | 'timezone'
>

export interface ScheduledReportInput
  extends Pick<ScheduledReport, 'name' | 'reportType' | 'frequency' | 'recipients'>,
    Partial<ScheduleChoices> {
  /** Of a new one, made with its form: saved again after a lost answer, it is still one. */
  id?: string
  /** Read by updates alone: a new schedule is active. */
  isActive?: boolean
}

/** One delivery. */
export interface ScheduledReportLog {
  id: string
  scheduledReportId: string
  sentAt: string
  /** "success", "partial" or "failed". */
  status: string
  recipientsSent: string[]
  recipientsFailed: string[]
  reportPeriodStart: string | null
  reportPeriodEnd: string | null
  metricsSnapshot: Record<string, unknown>
  errorMessage: string | null
  createdAt: string
}

export interface ScheduledReportSendResult {
  success: boolean
  queued?: boolean
  alreadyQueued?: boolean
  jobId?: string
  message?: string
  error?: string
}
