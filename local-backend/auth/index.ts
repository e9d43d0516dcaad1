import type { BackendContext, RequestHandler } from '../context.ts'
import { changeUser, logout, readOwnUser } from './account.ts'
import { deleteUser, listUsers, readUserById } from './admin.ts'
import { AuthError } from './errors.ts'
import { followMailLink, openMailLink, sendRecoveryMail } from './mailLinks.ts'
import { type AuthRequest, mustConfirmEmail, readAuthRequest } from './request.ts'
import { issueToken, signInWithGoogle, signUp } from './signIn.ts'

const ROUTES: Record<string, (request: AuthRequest, id: string) => Promise<Response>> = {
  'GET settings': readSettings,
  'POST signup': signUp,
  'POST token': issueToken,
  'GET authorize': signInWithGoogle,
  'POST recover': sendRecoveryMail,
  'GET verify': followMailLink,
  'POST verify': openMailLink,
  'GET user': readOwnUser,
  'PUT user': changeUser,
  'POST logout': logout,
  'GET admin/users': listUsers,
  'GET admin/users/:id': readUserById,
  'DELETE admin/users/:id': deleteUser,
}

/** Answers `/auth/v1/...`: accounts, sign-in, sessions and the links in mails. */
export function createAuthService(context: BackendContext): RequestHandler {
  return async (request, caller) => {
    const path = new URL(request.url).pathname.replace('/auth/v1/', '')
    const id = /^admin\/users\/([^/]+)$/.exec(path)?.[1] ?? ''
    const route = ROUTES[`${request.method} ${id ? 'admin/users/:id' : path}`]
    try {
      if (!route) throw new AuthError(404, 'not_found', 'No such auth request')
      return await route(await readAuthRequest(context, request, caller), id)
    } catch (error) {
      if (error instanceof AuthError) return error.toResponse()
      throw error
    }
  }
}

async function readSettings({ context }: AuthRequest): Promise<Response> {
  return Response.json({
    external: { email: true, google: true },
    disable_signup: false,
    mailer_autoconfirm: !mustConfirmEmail(context),
  })
}
