import { answerPost, type Body, isEmailAddress, Refusal, requireText } from '../_shared/answers.ts'
import { type Admin, checkClaim, requireAdmin } from '../_shared/caller.ts'
import { createServiceClient, unwrap } from '../_shared/clients.ts'
import { type InvitationRow, mailInvitation } from '../_shared/invitationMail.ts'

const MAX_NAME_LENGTH = 200

Deno.serve(
  answerPost(async (body, request) => {
    const admin = await requireAdmin(request)
    const ownerId = admin.ownerId ?? admin.id
    checkClaim(body, 'organizationId', admin.organizationId)
    checkClaim(body, 'ownerId', ownerId)
    const email = readEmail(body)
    await refuseKnownAddress(admin, email)

    const invitations = createServiceClient().from('invitations')
    const invitation = unwrap(
      await invitations
        .insert({
          organization_id: admin.organizationId,
          email,
          name: requireText(body, 'name').trim().slice(0, MAX_NAME_LENGTH),
          role: readRole(body),
          owner_id: ownerId,
          invited_by: admin.id,
          inviter_name: admin.name,
        })
        .select('*')
        .single<InvitationRow>(),
    )
    const messageId = await mailInvitation(invitation, admin).catch(async (error) => {
      unwrap(await invitations.delete().eq('id', invitation.id))
      throw error
    })
    await recordInvitation(admin, invitation)
    return { messageId }
  }),
)

/** The mail is out, whatever becomes of this. */
async function recordInvitation(admin: Admin, { name, email, role }: InvitationRow): Promise<void> {
  const { error } = await admin.client.rpc('log_audit_event', {
    p_organization_id: admin.organizationId,
    p_actor_id: admin.id,
    p_action: 'user_invited',
    p_resource_type: 'user',
    p_resource_name: name,
    p_metadata: { email, role },
  })
  if (error) console.error('An invitation is missing in the audit trail:', error)
}

function readEmail(body: Body): string {
  const email = requireText(body, 'to').trim().toLowerCase()
  if (!isEmailAddress(email)) throw new Refusal(400, 'Please enter a valid email address.')
  return email
}

function readRole({ role = 'GUARD' }: Body): InvitationRow['role'] {
  if (role === 'GUARD' || role === 'ADMIN') return role
  throw new Refusal(400, 'People can be invited as officers or administrators.')
}

async function refuseKnownAddress({ client, organizationId }: Admin, email: string): Promise<void> {
  const sought = { p_organization_id: organizationId, p_email: email }
  const [member]: { is_active: boolean }[] = unwrap(await createServiceClient().rpc('find_member', sought))
  if (member) {
    throw new Refusal(
      409,
      member.is_active
        ? 'A user with this email already exists.'
        : 'This person was removed from your team. Choose "Restore" under "Show Removed Officers" instead.',
    )
  }
  const open = client.from('invitations').select('id').eq('organization_id', organizationId).eq('status', 'pending')
  const [invitation] = unwrap(await open.eq('email', email).gt('expires_at', new Date().toISOString()).limit(1))
  if (invitation) throw new Refusal(409, 'This person already has an open invitation. You can resend it.')
}
