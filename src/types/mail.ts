import type { ShiftReport } from './shiftReport'
import type { UserRole } from './user'

export interface SendEmailRequest {
  to: string | string[]
  subject: string
  html: string
  text: string
  /** Its id lets officers send their own reports to anybody. */
  reportData?: Partial<ShiftReport>
  /** Contents in Base64. */
  attachments?: { filename: string; content: string }[]
  bcc?: string
  replyTo?: string
  force?: boolean
  /** Sent again under the same id, the mail goes out once; `sendEmail` gives one. */
  messageId?: string
}

export interface InviteEmailRequest {
  to: string
  name: string
  inviterName: string
  inviterEmail: string
  role: UserRole
  ownerId?: string
  organizationId?: string
}

export interface SiteReportEmailRequest {
  to: string | string[]
  subject: string
  filename: string
  /** The printable site report. */
  htmlContent: string
  siteName?: string
  periodLabel?: string
}
