import { cutText } from '../../../src/utils/cutText.ts'
import { answerInvoke, type Body, Refusal, requireText } from '../_shared/answers.ts'
import { type Caller, requireAiUser } from '../_shared/caller.ts'
import { answerAdminQuestion } from './admin.ts'
import { answerOfficerQuestion } from './officer.ts'

/** The app's own tasks list what an officer has recorded on a walk. */
const MAX_QUESTION_LENGTH = 50_000

// The assistants: one over the agency's data for administrators, one over the running shift for officers.
Deno.serve(answerInvoke(async (body, request) => answer(body, await requireAiUser(request))))

async function answer(body: Body, caller: Caller): Promise<object> {
  // A finished shift is read from its own records when somebody asks, so there is nothing to prepare.
  if (body.action === 'ingest_shift') return { success: true }
  const query = cutText(requireText(body, 'query'), MAX_QUESTION_LENGTH)
  if (body.context_type !== 'admin') return { response: await answerOfficerQuestion(body, query, caller) }
  if (!caller.isAdmin || !caller.organizationId) throw new Refusal(403, 'Only administrators may ask this.')
  return { response: await answerAdminQuestion(body, query, { ...caller, organizationId: caller.organizationId }) }
}
