import { findReplyAddress } from '../_shared/agency.ts'
import { answerPost, type Body, isEmailAddress, isId, Refusal } from '../_shared/answers.ts'
import { type Caller, requireCaller } from '../_shared/caller.ts'
import { createServiceClient, unwrap } from '../_shared/clients.ts'
import { MAX_RECIPIENTS, type Mail, sendMail } from '../_shared/mail.ts'

const IS_OPERATOR = 'role.eq.SUPER_ADMIN,is_super_admin.eq.true'

Deno.serve(
  answerPost(async (body, request) => {
    const caller = await requireCaller(request)
    const mail = readMail(await fillInAddresses(body))
    // Clients answer the agency that sent them the report, not the platform.
    if (caller.organizationId && !caller.isOperator) {
      mail.replyTo ??= caller.isAdmin ? caller.email : await findReplyAddress(caller.organizationId)
    }
    const recipients = [...mail.to, ...(mail.bcc ?? [])]
    if (mail.to.length === 0) throw new Refusal(400, 'Recipient email is required')
    if (recipients.length > MAX_RECIPIENTS) {
      throw new Refusal(400, `An email can go to at most ${MAX_RECIPIENTS} recipients.`)
    }
    if (!caller.isAdmin && !(await mayOfficerWrite(caller, recipients, body))) {
      throw new Refusal(403, 'You can send emails to your administrators and your own reports to others.')
    }
    // Under the sender's own name, so that nobody can use up another's ids.
    const key = typeof body.messageId === 'string' ? `${caller.id}:${body.messageId}` : undefined
    // Each officer has a limit of one's own: nobody's many mails must keep the alerts of the others from going out.
    return { id: await sendMail(mail, caller.isAdmin ? caller : { id: caller.id, organizationId: null }, key) }
  }),
)

/** Senders name the operators and the support desk by a word, since they may not read those addresses. */
async function fillInAddresses(body: Body): Promise<Body> {
  const supportMailbox = Deno.env.get('SUPPORT_MAILBOX')
  const fillIn = (value: unknown) => (value === 'support' ? supportMailbox : value)
  const to = body.to === 'operators' ? await readOperatorAddresses(supportMailbox) : body.to
  return { ...body, to, bcc: fillIn(body.bcc), replyTo: fillIn(body.replyTo) }
}

async function readOperatorAddresses(fallback: string | undefined): Promise<string[]> {
  const operators = unwrap(
    await createServiceClient()
      .from('profiles')
      .select('email')
      .or(IS_OPERATOR)
      .eq('is_active', true)
      .returns<{ email: string | null }[]>(),
  )
  const addresses = operators.flatMap(({ email }) => (email && isEmailAddress(email) ? [email] : []))
  return addresses.length > 0 ? addresses.slice(0, MAX_RECIPIENTS) : [fallback ?? '']
}

function readMail(body: Body): Mail {
  const { subject, html, text, replyTo, attachments } = body
  if (typeof html !== 'string' || !html) throw new Refusal(400, 'The email has no content.')
  return {
    to: readAddresses(body.to),
    bcc: body.bcc ? readAddresses(body.bcc) : undefined,
    replyTo: replyTo ? readAddresses(replyTo)[0] : undefined,
    subject: typeof subject === 'string' ? subject : '',
    html,
    text: typeof text === 'string' ? text : undefined,
    attachments: Array.isArray(attachments)
      ? attachments.map(({ filename, content }) => ({ filename: String(filename), content: String(content) }))
      : undefined,
  }
}

/** One address or a list. */
function readAddresses(value: unknown): string[] {
  const addresses = [value].flat().map((address) => String(address ?? '').trim())
  const wrong = addresses.find((address) => address && !isEmailAddress(address))
  if (wrong) throw new Refusal(400, `"${wrong}" is not a valid email address.`)
  return [...new Set(addresses.filter(Boolean))]
}

/** Officers write to those who look after them; to anybody else they may send their own reports. */
async function mayOfficerWrite(officer: Caller, recipients: string[], body: Body): Promise<boolean> {
  const supporters = await readSupporters(officer)
  if (recipients.every((address) => supporters.has(address.toLowerCase()))) return true
  if (!officer.organizationId) return false
  const reportId = (body.reportData as { id?: unknown } | undefined)?.id
  if (!isId(reportId)) return false
  const reports = officer.client.from('shift_reports').select('id').eq('id', reportId).eq('guard_id', officer.id)
  return unwrap(await reports).length > 0
}

/** The addresses of the officer's administrators, of the platform's operators and of the support desk. */
async function readSupporters({ organizationId }: Caller): Promise<Set<string>> {
  const profiles = unwrap(
    await createServiceClient()
      .from('profiles')
      .select('email, role, is_super_admin')
      .or(organizationId ? `${IS_OPERATOR},organization_id.eq.${organizationId}` : IS_OPERATOR)
      .not('email', 'is', null),
  )
  const emails = profiles.filter((person) => person.role !== 'GUARD' || person.is_super_admin).map(({ email }) => email)
  return new Set([...emails, Deno.env.get('SUPPORT_MAILBOX') ?? ''].map((email) => email.trim().toLowerCase()))
}
