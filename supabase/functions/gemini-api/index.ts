import { answerPost, type Body, Refusal, requireText } from '../_shared/answers.ts'
import { answerAdminPlainly } from '../_shared/assistant/answerAdmin.ts'
import { type Caller, checkClaim, requireAiUser } from '../_shared/caller.ts'
import { readGuardCard } from './guardCard.ts'
import { describeImages } from './images.ts'
import { writeShiftReport } from './shiftReport.ts'

const ACTIONS: Record<string, (body: Body, caller: Caller) => Promise<object>> = {
  analyzeImage: async (body) => ({ text: await describeImages([body], body.description) }),
  analyzeMultipleImages: async (body) => ({ text: await describeImages(readList(body, 'images'), body.description) }),
  extractGuardCardData: readGuardCard,
  generateShiftReport: async (body, caller) => ({ text: await writeShiftReport(body, caller) }),
  askAdmin,
}

Deno.serve(
  answerPost(async (body, request) => {
    const caller = await requireAiUser(request)
    checkClaim(body, 'userId', caller.id)
    const run = ACTIONS[requireText(body, 'action')]
    if (!run) throw new Refusal(400, 'Unknown action')
    return run(body, caller)
  }),
)

/** The stand-in of the administrator's assistant: one answer, no conversation. */
async function askAdmin(body: Body, caller: Caller): Promise<object> {
  const { organizationId } = caller
  if (!caller.isAdmin || !organizationId) throw new Refusal(403, 'Only administrators may ask this.')
  const question = { query: requireText(body, 'query'), conversationId: 'askAdmin', timeZone: body.time_zone }
  return { text: await answerAdminPlainly({ ...caller, organizationId }, question) }
}

function readList(body: Body, key: string): Body[] {
  const list = body[key]
  if (Array.isArray(list) && list.length > 0) return list as Body[]
  throw new Refusal(400, `"${key}" is missing`)
}
