import { readAgency } from './agency.ts'
import { isEmailAddress } from './answers.ts'
import { createServiceClient, unwrap } from './clients.ts'
import { MAX_RECIPIENTS, sendMail, sendPatiently } from './mail.ts'
import { renderMail } from './mailTemplate.ts'

/**
 * Tells the administrators that their agency was suspended, or can be used again: while the app is silent, who relies on its
 * alerts would take that for a quiet night. Never rejects, since the agency has been changed by then.
 */
export async function tellSuspension(organizationId: string, isSuspended: boolean): Promise<void> {
  try {
    const service = createServiceClient()
    const agency = await readAgency(organizationId)
    const name = agency?.name ?? 'Your agency'
    unwrap(
      await service.from('audit_logs').insert({
        organization_id: organizationId,
        actor_email: 'Platform operator',
        action: 'settings_updated',
        resource_type: 'organization',
        resource_id: organizationId,
        resource_name: `${name}, ${isSuspended ? 'suspended' : 'suspension lifted'}`,
        changes: { is_suspended: { old: !isSuspended, new: isSuspended } },
      }),
    )
    const people = service.from('profiles').select('id, email').eq('organization_id', organizationId)
    const administrators = unwrap(
      await people.eq('role', 'ADMIN').eq('is_active', true).returns<{ id: string; email: string | null }[]>(),
    )
    // Nobody has confirmed the address in the profile.
    const accounts = await Promise.all(administrators.map(({ id }) => service.auth.admin.getUserById(id)))
    const addresses = [...administrators, ...accounts.map(({ data }) => data.user)].map((person) => person?.email)
    const to = [...new Set(addresses.flatMap((email) => (email && isEmailAddress(email) ? email.toLowerCase() : [])))]
    if (to.length === 0) return
    const heading = isSuspended ? `${name} has been suspended` : `${name} can be used again`
    const paragraphs = isSuspended
      ? [
          'Nobody of the agency can use the app, officers on patrol neither. Calls for help, silent phones and other alerts reach nobody, and no reports are mailed. Please reach your officers by other means.',
          'To have the suspension lifted, reply to this email.',
        ]
      : [
          'The suspension has been lifted. Everybody has to sign in again: officers on patrol, and you on the phone that rings for their calls for help.',
        ]
    const replyTo = Deno.env.get('SUPPORT_MAILBOX')
    const mail = { to: to.slice(0, MAX_RECIPIENTS), subject: heading, replyTo, ...renderMail({ heading, paragraphs }) }
    await sendPatiently(() => sendMail(mail, null))
  } catch (error) {
    console.error('The agency could not be told of its suspension', error)
  }
}
