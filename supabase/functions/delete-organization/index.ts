import { readAgency } from '../_shared/agency.ts'
import { answerInvoke, requireId } from '../_shared/answers.ts'
import { checkClaim, isAccountDeleted, requireAdmin, requireCaller } from '../_shared/caller.ts'
import { createServiceClient, unwrap } from '../_shared/clients.ts'
import { recordAction } from '../_shared/operator.ts'
import { deleteFiles } from '../_shared/storedFiles.ts'

Deno.serve(
  answerInvoke(async (body, request) => {
    if (await isAccountDeleted(requireId(body, 'userId'))) return { success: true }
    // The same for somebody who has kept the account.
    if (!(await requireCaller(request)).organizationId) return { success: true }
    const administrator = await requireAdmin(request)
    const { id, organizationId } = administrator
    checkClaim(body, 'userId', id)
    const agency = await readAgency(organizationId)
    const service = createServiceClient()
    const people: string[] = unwrap(await service.rpc('list_agency_accounts', { p_organization_id: organizationId }))
    // Files first: all the rest goes at once or not at all, so that the administrator can ask again after a failure.
    await deleteFiles(people, ['avatars', 'guard_cards'])
    await deleteFiles([organizationId], ['incidents', 'chat_media'])
    unwrap(await service.rpc('delete_organization', { p_organization_id: organizationId }))
    // All else about it is gone: whoever asks the platform what became of the agency gets an answer.
    await recordAction(administrator, { action: 'delete_organization', organizationName: agency?.name })
    return { success: true }
  }),
)
