export const FEEDBACK_TYPE_LABELS = {
  feedback: 'General Feedback',
  support: 'Support Request',
  bug_report: 'Bug Report',
  feature_request: 'Feature Request',
} as const
export type FeedbackType = keyof typeof FEEDBACK_TYPE_LABELS

export const FEEDBACK_STATUS_LABELS = {
  open: 'Open',
  in_progress: 'In Progress',
  resolved: 'Resolved',
  closed: 'Closed',
} as const
export type FeedbackStatus = keyof typeof FEEDBACK_STATUS_LABELS

export const FEEDBACK_PRIORITY_LABELS = { low: 'Low', medium: 'Medium', high: 'High', urgent: 'Urgent' } as const
export type FeedbackPriority = keyof typeof FEEDBACK_PRIORITY_LABELS

export interface FeedbackResponse {
  id: string
  ticketId: string
  responderId: string
  responderName: string
  responderEmail: string
  message: string
  /** A note among operators; the submitter never sees it. */
  isInternal: boolean
  /** Milliseconds, like all times here. */
  createdAt: number
}

export interface FeedbackTicket {
  id: string
  ticketNumber: number
  organizationId: string
  userId: string
  userName: string
  userEmail: string
  userRole: string
  type: FeedbackType
  subject: string
  message: string
  /** 1 to 5. */
  rating?: number
  status: FeedbackStatus
  priority: FeedbackPriority
  /** Oldest first. */
  responses: FeedbackResponse[]
  metadata?: Record<string, unknown>
  createdAt: number
  updatedAt: number
  /** When it was last resolved or closed, also after it was opened again. */
  resolvedAt?: number
  organizationName?: string
}

export type NewFeedbackTicket = Pick<
  FeedbackTicket,
  | 'organizationId'
  | 'userId'
  | 'userName'
  | 'userEmail'
  | 'userRole'
  | 'type'
  | 'subject'
  | 'message'
  | 'rating'
  | 'metadata'
> & {
  /** Made with the form: sent again after a lost answer, it is still one ticket. */
  id?: string
}

/** An absent or empty field does not filter. */
export interface FeedbackTicketFilters {
  status?: FeedbackStatus
  type?: FeedbackType
  priority?: FeedbackPriority
  organizationId?: string
  userId?: string
  startDate?: Date
  endDate?: Date
  search?: string
}

export interface NewFeedbackResponse {
  id?: string
  ticketId: string
  responderId: string
  responderName: string
  responderEmail: string
  message: string
  isInternal?: boolean
}

export interface FeedbackStats {
  total: number
  byStatus: Record<FeedbackStatus, number>
  byType: Record<FeedbackType, number>
  byPriority: Record<FeedbackPriority, number>
  averageRating: number
  averageResolutionTimeHours: number
}
