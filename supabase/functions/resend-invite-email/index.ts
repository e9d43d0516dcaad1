import { answerPost, Refusal, requireId } from '../_shared/answers.ts'
import { requireAdmin } from '../_shared/caller.ts'
import { createServiceClient, unwrap } from '../_shared/clients.ts'
import { type InvitationRow, mailInvitation } from '../_shared/invitationMail.ts'

const TERM_MS = 7 * 86_400_000

Deno.serve(
  answerPost(async (body, request) => {
    const admin = await requireAdmin(request)
    const id = requireId(body, 'invitationId')
    const before = unwrap(await admin.client.from('invitations').select('*').eq('id', id).maybeSingle<InvitationRow>())
    if (!before) throw new Refusal(404, 'This invitation no longer exists.')

    const update = (values: Partial<InvitationRow>) =>
      createServiceClient().from('invitations').update(values).eq('id', id).eq('status', 'pending').select('*')
    const invitation = unwrap(
      await update({
        expires_at: new Date(Date.now() + TERM_MS).toISOString(),
        resent_count: before.resent_count + 1,
        last_resent_at: new Date().toISOString(),
      }).maybeSingle<InvitationRow>(),
    )
    if (!invitation) throw new Refusal(409, 'This invitation is no longer open. Send a new one instead.')
    try {
      await mailInvitation(invitation, admin)
    } catch (error) {
      const { expires_at, resent_count, last_resent_at } = before
      unwrap(await update({ expires_at, resent_count, last_resent_at }))
      throw error
    }
    return { newExpiresAt: invitation.expires_at }
  }),
)
