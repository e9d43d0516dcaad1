import { answerInvoke, type Body, requireId } from '../_shared/answers.ts'
import { readBearer } from '../_shared/caller.ts'
import { createCallerClient, createServiceClient, unwrap } from '../_shared/clients.ts'
import type { InvitationRow } from '../_shared/invitationMail.ts'

const COLUMNS =
  'id, email, name, role, organization_id, owner_id, inviter_name, expires_at, status, organization:organizations(name, is_suspended)'

type Invitation = InvitationRow & { organization: { name: string; is_suspended: boolean } }

Deno.serve(
  answerInvoke(async (body, request) => {
    const token = typeof body.token === 'string' ? body.token.trim() : ''
    if (body.action === 'accept' || body.action === 'accept-existing') return accept(token, body, request)
    return validate(token)
  }),
)

/** The database decides who may. */
async function accept(token: string, body: Body, request: Request): Promise<object> {
  const caller = createCallerClient(readBearer(request))
  return unwrap(await caller.rpc('accept_invitation', { p_token: token, p_user_id: requireId(body, 'userId') }))
}

async function validate(token: string): Promise<object> {
  const invitation = unwrap(
    await createServiceClient().from('invitations').select(COLUMNS).eq('token', token).maybeSingle<Invitation>(),
  )
  const error = findFault(invitation)
  if (error || !invitation) return { valid: false, error }
  return {
    valid: true,
    invitation: {
      id: invitation.id,
      email: invitation.email,
      name: invitation.name,
      role: invitation.role,
      organizationId: invitation.organization_id,
      organizationName: invitation.organization.name,
      ownerId: invitation.owner_id,
      inviterName: invitation.inviter_name,
      expiresAt: invitation.expires_at,
    },
  }
}

/** The app remembers these verdicts by their exact text, save for the last: a suspension may end. */
function findFault(invitation: Invitation | null): string | null {
  if (!invitation) return 'Invalid invitation token'
  const { status, expires_at, organization } = invitation
  if (status === 'accepted') return 'This invitation has already been used'
  if (status === 'revoked') return 'This invitation has been revoked'
  if (status === 'expired' || Date.parse(expires_at) <= Date.now()) return 'This invitation has expired'
  if (organization.is_suspended) {
    return 'This agency is suspended, and nobody can join it. Open this invitation again when the suspension has ended.'
  }
  return null
}
