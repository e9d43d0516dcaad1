import type { FeedbackTicket } from '../../../src/types/feedback.ts'
import { buildNewTicketMail } from '../../../src/utils/ticketMail.ts'
import { isEmailAddress, Refusal } from '../_shared/answers.ts'
import { appUrl } from '../_shared/appUrl.ts'
import type { Caller } from '../_shared/caller.ts'
import { createServiceClient, unwrap } from '../_shared/clients.ts'
import { MAX_RECIPIENTS, sendMail } from '../_shared/mail.ts'

const TICKET =
  'type, subject, message, rating, priority, ticketNumber:ticket_number, userName:user_name, userEmail:user_email, organizationName:organization_name'

/**
 * Tells the platform's operators of the caller's ticket, once. The words are the server's: coming from the platform's own
 * address, a stranger's would be believed.
 */
export async function tellOperators(caller: Caller, ticketId: string): Promise<string> {
  const tickets = caller.client.from('feedback_tickets').select(TICKET).eq('id', ticketId).eq('user_id', caller.id)
  const ticket = unwrap(await tickets.maybeSingle<FeedbackTicket>())
  if (!ticket) throw new Refusal(404, 'This ticket was not found.')
  const mail = buildNewTicketMail(ticket, Deno.env.get('APP_URL') ? appUrl('/dashboard') : null)
  return sendMail({ to: await readOperatorAddresses(), ...mail }, null, `ticket:${ticketId}`)
}

async function readOperatorAddresses(): Promise<string[]> {
  const operators = createServiceClient()
    .from('profiles')
    .select('email')
    .or('role.eq.SUPER_ADMIN,is_super_admin.eq.true')
    .eq('is_active', true)
    .returns<{ email: string | null }[]>()
  const addresses = unwrap(await operators).flatMap(({ email }) => (email && isEmailAddress(email) ? [email] : []))
  return addresses.length > 0 ? addresses.slice(0, MAX_RECIPIENTS) : [Deno.env.get('SUPPORT_MAILBOX') ?? '']
}
