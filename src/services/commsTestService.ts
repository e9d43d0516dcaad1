import { escapeHtml } from '../utils/escapeHtml'
import { invokeFunction } from './backend/functionCalls'
import { isBackendConfigured } from './backendClient'

export interface CommsTestResult {
  success: boolean
  message: string
  timestamp: string
  details?: string
}

/** Resolves to the delivery service's id of the mail, where it gives one. */
export async function sendTestMail(recipient: string, subject: string, body: string): Promise<string | undefined> {
  if (!isBackendConfigured()) throw new Error('Backend not configured')
  const mail = { to: recipient.trim(), subject, html: buildTestDocument(body) }
  const { id } = await invokeFunction<{ id?: string }>('send-email', mail)
  return id || undefined
}

function buildTestDocument(body: string): string {
  return `<!DOCTYPE html>
<html>
<head><meta charset="UTF-8"></head>
<body style="margin: 0; padding: 24px; font-family: -apple-system, 'Segoe UI', Roboto, Helvetica, Arial, sans-serif; color: #0f172a;">
<div style="max-width: 600px; margin: 0 auto;">
<div style="text-align: center; margin-bottom: 24px;">
<h1 style="margin: 0; font-size: 24px;">Tarvoxen Quarn</h1>
<p style="margin: 4px 0 0; color: #b45309; font-size: 12px; letter-spacing: 2px; text-transform: uppercase;">Super Admin Test</p>
</div>
<div style="padding: 24px; background: #f8fafc; border-radius: 12px;">
<h2 style="margin: 0 0 12px; font-size: 18px;">Test Email</h2>
<p style="margin: 0; line-height: 1.6;">${escapeHtml(body).replaceAll('\n', '<br>')}</p>
<hr style="margin: 20px 0; border: 0; border-top: 1px solid #e2e8f0;">
<p style="margin: 0; color: #64748b; font-size: 12px;">Sent at: ${new Date().toISOString()}</p>
</div>
</div>
</body>
</html>`
}
