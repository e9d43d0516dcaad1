import { getErrorMessage } from '../../utils/errors'
import { BACKEND_ANON_KEY, BACKEND_URL, requireBackendClient } from '../backendClient'

/** Calls an edge function as the signed-in person; a refusal throws the function's own words. */
export async function invokeFunction<Answer = unknown>(name: string, body: object): Promise<Answer> {
  const answer = await invokeForAnswer<Answer & { error?: string }>(name, body)
  if (answer?.error) throw new Error(answer.error)
  return answer
}

/** The same for callers that read the refusals themselves. */
export async function invokeForAnswer<Answer>(name: string, body: object): Promise<Answer> {
  const { data, error } = await requireBackendClient().functions.invoke(name, { body })
  if (error) throw new Error(await readFailure(error), { cause: error })
  return data
}

/** A request of the app's own, where the answer's status counts. */
export function postToFunction(
  name: string,
  body: object,
  accessToken: string,
  signal?: AbortSignal,
): Promise<Response> {
  return fetch(`${BACKEND_URL}/functions/v1/${name}`, {
    method: 'POST',
    headers: {
      'Content-Type': 'application/json',
      Authorization: `Bearer ${accessToken}`,
      apikey: BACKEND_ANON_KEY,
    },
    body: JSON.stringify(body),
    signal,
  })
}

/** The client library keeps the true reason in `context`: the answer of the function, or why none came. */
async function readFailure(error: { context?: unknown }): Promise<string> {
  const { context } = error
  const fallback = getErrorMessage(error)
  if (!(context instanceof Response)) return getErrorMessage(context, fallback)
  const answer: { error?: string } | null = await context.json().catch(() => null)
  return answer?.error || fallback
}
