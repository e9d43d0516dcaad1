import { readAgency } from './agency.ts'
import { appUrl } from './appUrl.ts'
import type { Caller } from './caller.ts'
import { sendMail } from './mail.ts'
import { renderMail } from './mailTemplate.ts'

export interface InvitationRow {
  id: string
  organization_id: string
  email: string
  name: string
  role: 'GUARD' | 'ADMIN'
  owner_id: string | null
  inviter_name: string | null
  token: string
  status: 'pending' | 'accepted' | 'expired' | 'revoked'
  expires_at: string
  resent_count: number
  last_resent_at: string | null
}

/** Mails the invitation's link to the invited person and returns the mail's id. */
export async function mailInvitation(invitation: InvitationRow, sender: Caller): Promise<string> {
  const organization = await readAgency(invitation.organization_id)
  const inviter = invitation.inviter_name || 'An administrator'
  const agency = organization?.name || 'the team'
  const expiry = new Date(invitation.expires_at).toLocaleString('en-US', {
    dateStyle: 'long',
    timeStyle: 'short',
    timeZone: 'UTC',
  })
  const role = invitation.role === 'ADMIN' ? 'an administrator' : 'a security officer'
  const { html, text } = renderMail({
    agency: organization,
    heading: `Join ${agency}`,
    paragraphs: [
      `Hello ${invitation.name},`,
      `${inviter} has invited you to join ${agency} as ${role}. Accept the invitation to set up your account.`,
    ],
    button: { label: 'Accept invitation', url: appUrl(`/auth/accept-invite?token=${invitation.token}`) },
    footnote: `This invitation is for ${invitation.email} and can be used until ${expiry} UTC. If you did not expect it, you can ignore this email.`,
  })
  const subject = `${inviter} invited you to join ${agency}`
  // "I can only start on Tuesday" is for the agency, not for the platform.
  return sendMail({ to: [invitation.email], replyTo: sender.email, subject, html, text }, sender)
}
