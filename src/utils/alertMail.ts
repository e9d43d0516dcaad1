// The backend writes these mails, and its runtime wants the ending.
import { escapeHtml } from './escapeHtml.ts'

export interface AlertMailContent {
  type: string
  details: string
  /** Of the officer whom it is about. */
  guardName?: string
  guardPhone?: string
  siteName?: string
  /** Other sites may have the same name. */
  siteAddress?: string
  severity?: string
  incidentId?: string
  /** As it is shown. */
  time: string
  action?: { label: string; url: string }
}

/** An answer to the officer could ring beside whoever that one hides from. */
const NO_REPLY = 'Do not reply to this email: nobody at your agency would get the answer.'
const FONT = 'font-family: Arial, Helvetica, sans-serif;'

export function formatAlertTypeLabel(type: string): string {
  return type.replaceAll('_', ' ').trim() || 'Security Alert'
}

/** The device's own date and time format; now when the time is missing or unreadable. */
export function formatAlertTime(time?: number | string): string {
  const date = new Date(time ?? Date.now())
  return (Number.isNaN(date.getTime()) ? new Date() : date).toLocaleString()
}

export function buildAlertMail(content: AlertMailContent): { subject: string; html: string; text: string } {
  const { type, guardName, siteName } = content
  const place = siteName ? ` at ${siteName}` : ''
  return {
    subject: `[ALERT] ${guardName ? `${guardName}${place}: ` : ''}${type}`,
    html: buildHtml(content),
    text: buildText(content),
  }
}

function describeSite({ siteName, siteAddress }: AlertMailContent): string {
  return [siteName, siteAddress].filter(Boolean).join(', ')
}

/** Who reads of it by mail alone calls back from there. */
function describeOfficer({ guardName, guardPhone }: AlertMailContent): string | undefined {
  return guardName && [guardName, guardPhone].filter(Boolean).join(', ')
}

function buildText(content: AlertMailContent) {
  const { type, details, severity, incidentId, time, action } = content
  const officer = describeOfficer(content)
  const site = describeSite(content)
  return [
    formatAlertTypeLabel(type),
    `Alert Type: ${type}`,
    officer && `Officer: ${officer}`,
    site && `Site: ${site}`,
    severity && `Severity: ${severity}`,
    incidentId && `Incident ID: ${incidentId}`,
    `Details: ${details}`,
    `Time: ${time}`,
    action && `${action.label}: ${action.url}`,
    NO_REPLY,
  ]
    .filter(Boolean)
    .join('\n')
}

function buildHtml(content: AlertMailContent) {
  const { type, details, severity, incidentId, time, action } = content
  const line = (caption: string, value: string | undefined, style = '') =>
    value &&
    `<p style="margin: 0 0 8px;"><strong>${caption}</strong> <span style="${style}">${escapeHtml(value)}</span></p>`
  const button =
    action &&
    `<p style="margin: 20px 0;"><a href="${escapeHtml(action.url)}" style="display: inline-block; padding: 14px 24px; background: #dc2626; border-radius: 6px; color: #ffffff; font-weight: bold; text-decoration: none;">${escapeHtml(action.label)}</a></p>`
  const body = [
    `<p style="margin: 0 0 16px; font-size: 20px; font-weight: bold;">${escapeHtml(formatAlertTypeLabel(type))}</p>`,
    line('Alert Type:', type),
    line('Officer:', describeOfficer(content)),
    line('Site:', describeSite(content)),
    line('Severity:', severity),
    line('Incident ID:', incidentId, 'font-family: Consolas, Menlo, monospace;'),
    '<p style="margin: 16px 0 8px;"><strong>Details:</strong></p>',
    `<div style="padding: 16px; background: #ffffff; border: 1px solid #e2e8f0; border-radius: 6px; white-space: pre-wrap;">${escapeHtml(details)}</div>`,
    button,
    `<p style="margin: 16px 0 0; color: #64748b; font-size: 12px;">Time: ${escapeHtml(time)}</p>`,
    `<p style="margin: 8px 0 0; font-size: 13px;">${NO_REPLY}</p>`,
  ]
  return `<div style="max-width: 600px; margin: 0 auto; ${FONT} color: #0f172a; font-size: 15px; line-height: 1.5;">
<div style="padding: 20px 24px; background: #dc2626; border-radius: 8px 8px 0 0;"><h1 style="margin: 0; color: #ffffff; font-size: 22px;">Security Alert</h1></div>
<div style="padding: 24px; background: #f8fafc; border: 1px solid #e2e8f0; border-top: 0; border-radius: 0 0 8px 8px;">
${body.filter(Boolean).join('\n')}
</div>
<p style="margin: 16px 0; color: #64748b; font-size: 12px; text-align: center;">Tarvoxen Quarn Security Platform</p>
</div>`
}
