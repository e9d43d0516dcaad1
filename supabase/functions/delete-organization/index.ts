import { answerInvoke, requireId } from '../_shared/answers.ts'
import { checkClaim, isAccountDeleted, requireAdmin, requireCaller } from '../_shared/caller.ts'
import { createServiceClient, unwrap } from '../_shared/clients.ts'
import { deleteFiles } from '../_shared/storedFiles.ts'

Deno.serve(
  answerInvoke(async (body, request) => {
    if (await isAccountDeleted(requireId(body, 'userId'))) return { success: true }
    // The same for somebody who has kept the account.
    if (!(await requireCaller(request)).organizationId) return { success: true }
    const { id, organizationId } = await requireAdmin(request)
    checkClaim(body, 'userId', id)
    const service = createServiceClient()
    const people: string[] = unwrap(await service.rpc('list_agency_accounts', { p_organization_id: organizationId }))
    // Files first: all the rest goes at once or not at all, so that the administrator can ask again after a failure.
    await deleteFiles(people, ['avatars', 'guard_cards'])
    await deleteFiles([organizationId], ['incidents', 'chat_media'])
    unwrap(await service.rpc('delete_organization', { p_organization_id: organizationId }))
    return { success: true }
  }),
)
