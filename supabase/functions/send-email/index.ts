import { findReplyAddress } from '../_shared/agency.ts'
import { answerPost, type Body, isEmailAddress, isId, Refusal, requireId } from '../_shared/answers.ts'
import { type Caller, findPayer, requireCaller } from '../_shared/caller.ts'
import { createServiceClient, unwrap } from '../_shared/clients.ts'
import { countUse } from '../_shared/dailyLimits.ts'
import { MAX_RECIPIENTS, type Mail, sendMail } from '../_shared/mail.ts'
import { tellOperators } from './tellOperators.ts'

const NEW_AGENCY_MS = 7 * 86_400_000

Deno.serve(
  answerPost(async (body, request) => {
    const caller = await requireCaller(request)
    if (body.to === 'operators') return { id: await tellOperators(caller, requireId(body, 'ticketId')) }
    const mail = readMail(fillInSupport(body))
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
    if (await isOfNewAgency(caller)) await countUse(caller, 'letter', recipients.length)
    if (body.reportData || mail.attachments) await noteReport(caller, mail, body)
    // Under the sender's own name, so that nobody can use up another's ids.
    const key = typeof body.messageId === 'string' ? `${caller.id}:${body.messageId}` : undefined
    return { id: await sendMail(mail, findPayer(caller), key) }
  }),
)

/** Sent to the wrong client, a report has to be found again: who got it stands in the audit trail before it goes. */
async function noteReport({ client, id, organizationId }: Caller, { subject, to }: Mail, { reportData }: Body) {
  const { id: reportId } = (reportData ?? {}) as { id?: unknown }
  unwrap(
    await client.rpc('log_audit_event', {
      p_organization_id: organizationId,
      p_actor_id: id,
      p_action: 'report_mailed',
      p_resource_type: reportData ? 'shift_report' : 'site_report',
      p_resource_id: isId(reportId) ? reportId : null,
      // The trail names the kind itself.
      p_resource_name: subject.replace(/^(Shift|Site patrol) report: /i, ''),
      p_metadata: { to },
    }),
  )
}

/** Operators name the support desk by a word. */
function fillInSupport(body: Body): Body {
  const fillIn = (value: unknown) => (value === 'support' ? Deno.env.get('SUPPORT_MAILBOX') : value)
  return { ...body, bcc: fillIn(body.bcc), replyTo: fillIn(body.replyTo) }
}

async function isOfNewAgency({ client, organizationId, isOperator }: Caller): Promise<boolean> {
  if (!organizationId || isOperator) return false
  const agency = client.from('organizations').select('created_at').eq('id', organizationId)
  const { created_at } = unwrap(await agency.single<{ created_at: string }>())
  return Date.parse(created_at) > Date.now() - NEW_AGENCY_MS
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

/** Officers write to their administrators; to anybody else they may send their own reports. */
async function mayOfficerWrite(officer: Caller, recipients: string[], body: Body): Promise<boolean> {
  if (!officer.organizationId) return false
  const administrators = await readAdministrators(officer.organizationId)
  if (recipients.every((address) => administrators.has(address.toLowerCase()))) return true
  const reportId = (body.reportData as { id?: unknown } | undefined)?.id
  if (!isId(reportId)) return false
  const reports = officer.client.from('shift_reports').select('id').eq('id', reportId).eq('guard_id', officer.id)
  return unwrap(await reports).length > 0
}

async function readAdministrators(organizationId: string): Promise<Set<string>> {
  const profiles = createServiceClient()
    .from('profiles')
    .select('email')
    .or('role.neq.GUARD,is_super_admin.eq.true')
    .eq('organization_id', organizationId)
    .not('email', 'is', null)
  return new Set(unwrap(await profiles).map(({ email }) => email.trim().toLowerCase()))
}
