import { FEEDBACK_PRIORITY_LABELS, FEEDBACK_TYPE_LABELS, type FeedbackTicket } from '../types/feedback.ts'
import type { SendEmailRequest } from '../types/mail'
import { escapeHtml } from './escapeHtml.ts'

type MailContent = Pick<SendEmailRequest, 'subject' | 'html' | 'text'>

const BOX = 'margin: 0 0 16px; padding: 16px; background: #f8fafc; border: 1px solid #e2e8f0; border-radius: 6px;'

/** For the operators. `dashboardUrl` is null where the app's web address is unknown. */
export function buildNewTicketMail(ticket: FeedbackTicket, dashboardUrl: string | null): MailContent {
  const { ticketNumber, subject, message, rating, userName, userEmail, organizationName } = ticket
  const type = FEEDBACK_TYPE_LABELS[ticket.type]
  const priority = FEEDBACK_PRIORITY_LABELS[ticket.priority]
  const from = [`${userName} (${userEmail})`, organizationName].filter(Boolean).join(', ')
  const fact = (label: string, value: string) => `<p style="margin: 0 0 4px;"><strong>${label}</strong> ${value}</p>`
  return {
    subject: `New ${type} — Ticket #${ticketNumber}: ${subject}`,
    html: renderPage(
      { color: '#0f172a', title: `New ${type}`, subtitle: `Ticket #${ticketNumber}` },
      [
        `<div style="${BOX}">`,
        fact('From:', escapeHtml(from)),
        fact('Priority:', priority),
        rating ? fact('Rating:', '★'.repeat(rating) + '☆'.repeat(5 - rating)) : '',
        '</div>',
        `<h2 style="margin: 0 0 12px; font-size: 18px;">${escapeHtml(subject)}</h2>`,
        `<div style="${BOX} white-space: pre-wrap;">${escapeHtml(message)}</div>`,
        dashboardUrl &&
          `<p><a href="${escapeHtml(dashboardUrl)}" style="display: inline-block; padding: 12px 24px; background: #0e7490; border-radius: 6px; color: #ffffff; font-weight: bold; text-decoration: none;">View in Dashboard</a></p>`,
      ],
      ['Tarvoxen Quarn • Automated notification'],
    ),
    text: [
      `New ${type} — Ticket #${ticketNumber}`,
      '',
      `From: ${from}`,
      `Priority: ${priority}`,
      '',
      `Subject: ${subject}`,
      '',
      message,
      ...(dashboardUrl ? ['', `View in dashboard: ${dashboardUrl}`] : []),
    ].join('\n'),
  }
}

// Whoever is locked out of the app can still answer a mail.
const FOLLOW_UP =
  'If you have any follow-up questions, simply reply to this email or submit a new support ticket through the app.'

/** An operator's answer, for whoever opened the ticket. */
export function buildTicketResponseMail(ticket: FeedbackTicket, response: string, responderName: string): MailContent {
  const { ticketNumber, subject, userName } = ticket
  const type = FEEDBACK_TYPE_LABELS[ticket.type]
  const about = `We've responded to your ${type.toLowerCase()} regarding:`
  return {
    subject: `Response to Your ${type} - Ticket #${ticketNumber}`,
    html: renderForSubmitter('#c2410c', "We've responded to your ticket", userName, [
      paragraph(about),
      `<div style="${BOX}"><strong>${escapeHtml(subject)}</strong><br>Ticket #${ticketNumber}</div>`,
      `<div style="${BOX}"><p style="margin: 0 0 8px; font-size: 12px; font-weight: bold; text-transform: uppercase;">Response from ${escapeHtml(responderName)}:</p><div style="white-space: pre-wrap;">${escapeHtml(response)}</div></div>`,
      paragraph(FOLLOW_UP),
    ]),
    text: [
      `Hi ${userName},`,
      '',
      `${about} ${subject}`,
      '',
      `Ticket #${ticketNumber}`,
      '',
      `Response from ${responderName}:`,
      response,
      '',
      FOLLOW_UP,
      '',
      'Thank you for using Tarvoxen Quarn.',
    ]
      .join('\n')
      .trim(),
  }
}

export function buildTicketClosedMail({ ticketNumber, subject, userName, type }: FeedbackTicket): MailContent {
  const label = FEEDBACK_TYPE_LABELS[type]
  const help =
    'If you believe this ticket was closed in error or you need further assistance, please reply to this email or submit a new support ticket through the app.'
  return {
    subject: `Your ${label} Has Been Closed - Ticket #${ticketNumber}`,
    html: renderForSubmitter('#475569', 'Your ticket has been closed', userName, [
      paragraph('Your support ticket has been closed by our team:'),
      `<div style="${BOX}"><strong>${escapeHtml(subject)}</strong><br>Ticket #${ticketNumber}<br>Status: Closed</div>`,
      paragraph(help),
    ]),
    text: [
      `Hi ${userName},`,
      '',
      'Your support ticket has been closed by our team.',
      '',
      `Ticket: ${subject}`,
      `Ticket #${ticketNumber}`,
      'Status: Closed',
      '',
      help,
      '',
      'Thank you for using Tarvoxen Quarn.',
    ]
      .join('\n')
      .trim(),
  }
}

function renderForSubmitter(color: string, subtitle: string, userName: string, body: string[]): string {
  return renderPage(
    { color, title: 'Tarvoxen Quarn Support', subtitle },
    [paragraph(`Hi ${escapeHtml(userName)},`), ...body, paragraph('Thank you for using Tarvoxen Quarn')],
    ['This is an automated message from Tarvoxen Quarn.'],
  )
}

function paragraph(html: string): string {
  return `<p style="margin: 0 0 16px;">${html}</p>`
}

function renderPage(
  { color, title, subtitle }: { color: string; title: string; subtitle: string },
  body: (string | null)[],
  footer: string[],
): string {
  return `<!DOCTYPE html>
<html>
<head><meta charset="UTF-8"><meta name="viewport" content="width=device-width, initial-scale=1.0"></head>
<body style="margin: 0; padding: 16px; font-family: Arial, Helvetica, sans-serif; font-size: 15px; line-height: 1.5; color: #0f172a;">
<div style="max-width: 600px; margin: 0 auto;">
<div style="padding: 20px 24px; background: ${color}; border-radius: 8px 8px 0 0; color: #ffffff;"><h1 style="margin: 0; font-size: 22px;">${title}</h1><p style="margin: 4px 0 0;">${subtitle}</p></div>
<div style="padding: 24px; border: 1px solid #e2e8f0; border-top: 0; border-radius: 0 0 8px 8px;">
${body.filter(Boolean).join('\n')}
</div>
<p style="margin: 16px 0; color: #64748b; font-size: 12px; text-align: center;">${footer.join('<br>')}</p>
</div>
</body>
</html>`
}
