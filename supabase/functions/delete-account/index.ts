import { answerInvoke, Refusal, requireId } from '../_shared/answers.ts'
import { isAccountDeleted, requireAccount, requireAdmin, requireCaller } from '../_shared/caller.ts'
import { createServiceClient, unwrap } from '../_shared/clients.ts'
import { deleteFiles } from '../_shared/storedFiles.ts'

// Removes a person's sign-in account, and with it the profile, if that is still there.
Deno.serve(
  answerInvoke(async (body, request) => {
    const userId = requireId(body, 'userId').toLowerCase()
    if (await isAccountDeleted(userId)) return { success: true }
    await checkRight(request, userId)
    // Files first: once the account is gone, nobody could ask for them again.
    await deleteFiles([userId], ['avatars', 'guard_cards'])
    const service = createServiceClient()
    // Before the sign-in, whose address loses the agency's reports.
    unwrap(await service.from('profiles').delete().eq('id', userId))
    const { error } = await service.auth.admin.deleteUser(userId)
    if (error && error.status !== 404) throw error
    return { success: true }
  }),
)

async function checkRight(request: Request, userId: string): Promise<void> {
  const { id } = await requireAccount(request)
  const service = createServiceClient()
  const profiles = service.from('profiles').select('organization_id, role, is_super_admin').eq('id', userId)
  const profile = unwrap(
    await profiles.maybeSingle<{ organization_id: string | null; role: string; is_super_admin: boolean }>(),
  )
  if (id === userId) {
    // Usually the profile is gone by now, and the sign-in alone proves who asks.
    if (profile) await requireCaller(request)
    const patrols = service.from('guards').select('status').eq('user_id', userId)
    const isOnPatrol = unwrap(await patrols.in('status', ['ON_PATROL', 'INCIDENT'])).length > 0
    if (isOnPatrol) throw new Refusal(403, 'End your watch first.')
    return
  }
  const { organizationId, isOperator } = await requireAdmin(request)
  if ((profile?.is_super_admin || profile?.role === 'SUPER_ADMIN') && !isOperator) {
    throw new Refusal(403, 'Only platform operators may do this.')
  }
  const isMember = profile
    ? profile.organization_id === organizationId
    : await hasDeletedProfile(userId, organizationId)
  if (!isMember) throw new Refusal(403, 'You are not allowed to do this.')
}

async function hasDeletedProfile(userId: string, organizationId: string): Promise<boolean> {
  const erasures = createServiceClient().from('unfinished_erasures').select('user_id').eq('user_id', userId)
  return unwrap(await erasures.eq('organization_id', organizationId)).length > 0
}
