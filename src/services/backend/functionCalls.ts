import { getErrorMessage } from '../../utils/errors'
import { BACKEND_ANON_KEY, BACKEND_URL, requireBackendClient } from '../backendClient'
import { type BackendError, toBackendError } from './backendAnswers'
import { repeatRenewed } from './functionSession'

/**
 * Calls an edge function as the signed-in person, whose session is renewed where it ran out. A failure throws the
 * function's own words and the kind.
 */
export async function invokeFunction<Answer = unknown>(name: string, body: object): Promise<Answer> {
  const answer = await invokeForAnswer<Answer & { error?: string }>(name, body)
  if (answer?.error) throw Object.assign(new Error(answer.error), { kind: 'refused' })
  return answer
}

/** The same for callers that read the refusals themselves. */
export async function invokeForAnswer<Answer>(name: string, body: object): Promise<Answer> {
  const { functions } = requireBackendClient()
  return repeatRenewed(name, async () => {
    const { data, error, response } = await functions.invoke(name, { body })
    if (error) throw toFunctionError(await readFailure(error), response?.status ?? 0)
    return data
  })
}

/** The auth server says 403 of a session that is gone; a function means that the person may not do this. */
function toFunctionError(message: string, status: number): BackendError {
  const error = toBackendError({ message }, status)
  return status === 403 ? Object.assign(error, { kind: 'refused' as const }) : error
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
