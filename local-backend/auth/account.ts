import { AuthError } from './errors.ts'
import { hashPassword, isPasswordOf } from './passwords.ts'
import type { AuthRequest } from './request.ts'
import { endSessions } from './sessions.ts'
import { checkNewPassword, findUser, readUser } from './users.ts'

export async function readOwnUser(request: AuthRequest): Promise<Response> {
  return Response.json((await requireSession(request)).user)
}

export async function changeUser(request: AuthRequest): Promise<Response> {
  const { context, body } = request
  const { user, sessionId, password } = await requireSession(request)
  if (body.email && body.email !== user.email) {
    throw new AuthError(422, 'validation_failed', 'The local backend does not change email addresses')
  }
  const newPassword = body.password ? checkNewPassword(body.password) : null
  if (newPassword && (await isPasswordOf(password, newPassword))) {
    throw new AuthError(422, 'same_password', 'New password should be different from the old password.')
  }
  const newHash = newPassword && (await hashPassword(newPassword))
  return context.database.ownerTransaction(async (transaction) => {
    await transaction.query(
      `update auth.users set encrypted_password = coalesce($2, encrypted_password),
         raw_user_meta_data = raw_user_meta_data || $3::jsonb, updated_at = now() where id = $1`,
      [user.id, newHash, JSON.stringify(body.data ?? {})],
    )
    if (newHash) await endSessions(transaction, user.id, sessionId, 'others')
    return Response.json(await readUser(transaction, user.id))
  })
}

export async function logout(request: AuthRequest): Promise<Response> {
  const { user, sessionId } = await requireSession(request)
  const scope = request.query.get('scope') ?? 'global'
  await request.context.database.ownerTransaction((transaction) => endSessions(transaction, user.id, sessionId, scope))
  return new Response(null, { status: 204 })
}

/** The caller's account, as long as the session named in the access token lives. */
async function requireSession({ context, caller }: AuthRequest) {
  const { sub: userId, session_id: sessionId } = caller.claims ?? {}
  if (typeof userId !== 'string') {
    throw new AuthError(401, 'no_authorization', 'This endpoint requires a valid Bearer token')
  }
  return context.database.ownerTransaction(async (transaction) => {
    const found = await findUser(transaction, 'id', userId)
    if (!found) throw new AuthError(403, 'user_not_found', 'User from sub claim in JWT does not exist')
    const { rows } = await transaction.query('select 1 from auth.sessions where id = $1 and user_id = $2', [
      sessionId,
      userId,
    ])
    if (!rows[0]) {
      throw new AuthError(403, 'session_not_found', 'Session from session_id claim in JWT does not exist')
    }
    return { ...found, sessionId: String(sessionId) }
  })
}
