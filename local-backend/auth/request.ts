import type { BackendContext, Caller } from '../context.ts'
import { AuthError } from './errors.ts'

/** What every step of the auth service gets: the request's parts, read once. */
export interface AuthRequest {
  context: BackendContext
  caller: Caller
  query: URLSearchParams
  body: Record<string, unknown>
}

export async function readAuthRequest(context: BackendContext, request: Request, caller: Caller): Promise<AuthRequest> {
  return { context, caller, query: new URL(request.url).searchParams, body: await readBody(request) }
}

/** `AUTH_CONFIRM_EMAIL` makes new accounts wait for the link in their mail: all of them (1) or those of one domain. */
export function mustConfirmEmail({ settings }: BackendContext, email = ''): boolean {
  const rule = settings.AUTH_CONFIRM_EMAIL
  return rule === '1' || Boolean(rule && email.endsWith(`@${rule}`))
}

async function readBody(request: Request): Promise<Record<string, unknown>> {
  const text = await request.text()
  if (!text) return {}
  try {
    const body: unknown = JSON.parse(text)
    if (typeof body === 'object' && body !== null) return body as Record<string, unknown>
  } catch {
    // The answer is the same as for a body that is no record.
  }
  throw new AuthError(400, 'bad_json', 'Could not read request body as JSON')
}
