import { randomBytes, randomUUID } from 'node:crypto'
import type { BackendContext, Transaction } from '../context.ts'
import { AuthError } from './errors.ts'
import { readUser } from './users.ts'

const ACCESS_TOKEN_SECONDS = 3600
/**
 * Two tabs may refresh with the same token at once, and a phone whose answer was lost asks again much later. Any other
 * use of a spent token means that it was stolen.
 */
const REUSE_SECONDS = 10

/** Signs a user in: a new session with its first pair of tokens. */
export async function openSession(context: BackendContext, transaction: Transaction, userId: string) {
  const sessionId = randomUUID()
  await transaction.query('insert into auth.sessions (id, user_id) values ($1, $2)', [sessionId, userId])
  await transaction.query('update auth.users set last_sign_in_at = now() where id = $1', [userId])
  return answerSession(context, transaction, userId, sessionId, await addRefreshToken(transaction, sessionId))
}

/** The session with its next pair of tokens; null when the token was spent long ago, which ends the session. */
export async function refreshSession(context: BackendContext, transaction: Transaction, token: string) {
  const { rows } = await transaction.query<{ session_id: string; user_id: string; state: string }>(
    `select t.session_id, s.user_id, case when t.spent_at is null then 'fresh'
       when t.spent_at > now() - make_interval(secs => $2) or t.spent_at = (
         select max(spent_at) from auth.refresh_tokens where session_id = s.id) then 'last spent' else 'stolen' end as state
     from auth.refresh_tokens t join auth.sessions s on s.id = t.session_id where t.token = $1`,
    [token, REUSE_SECONDS],
  )
  const found = rows[0]
  if (!found) throw new AuthError(400, 'refresh_token_not_found', 'Invalid Refresh Token: Refresh Token Not Found')
  const { session_id: sessionId, user_id: userId, state } = found
  if (state === 'stolen') {
    await endSessions(transaction, userId, sessionId, 'local')
    return null
  }
  const next =
    state === 'fresh' ? await replaceToken(transaction, sessionId) : await readCurrentToken(transaction, sessionId)
  return answerSession(context, transaction, userId, sessionId, next)
}

export async function endSessions(
  transaction: Transaction,
  userId: string,
  sessionId: string,
  scope: string,
): Promise<void> {
  await transaction.query(
    `delete from auth.sessions where user_id = $1::uuid
       and case $3 when 'local' then id = $2::uuid when 'others' then id <> $2::uuid else true end`,
    [userId, sessionId, scope],
  )
}

async function replaceToken(transaction: Transaction, sessionId: string): Promise<string> {
  await transaction.query(
    'update auth.refresh_tokens set spent_at = now() where session_id = $1 and spent_at is null',
    [sessionId],
  )
  return addRefreshToken(transaction, sessionId)
}

async function addRefreshToken(transaction: Transaction, sessionId: string): Promise<string> {
  const token = randomBytes(16).toString('base64url')
  await transaction.query('insert into auth.refresh_tokens (token, session_id) values ($1, $2)', [token, sessionId])
  return token
}

async function readCurrentToken(transaction: Transaction, sessionId: string): Promise<string> {
  const { rows } = await transaction.query<{ token: string }>(
    'select token from auth.refresh_tokens where session_id = $1 and spent_at is null',
    [sessionId],
  )
  return String(rows[0]?.token)
}

async function answerSession(
  context: BackendContext,
  transaction: Transaction,
  userId: string,
  sessionId: string,
  refreshToken: string,
) {
  const user = await readUser(transaction, userId)
  const issuedAt = Math.floor(Date.now() / 1000)
  const expiresAt = issuedAt + ACCESS_TOKEN_SECONDS
  const accessToken = context.keys.sign({
    iss: `${context.url}/auth/v1`,
    sub: user.id,
    aud: 'authenticated',
    iat: issuedAt,
    exp: expiresAt,
    email: user.email,
    role: 'authenticated',
    session_id: sessionId,
    app_metadata: user.app_metadata,
    user_metadata: user.user_metadata,
  })
  return {
    access_token: accessToken,
    token_type: 'bearer',
    expires_in: ACCESS_TOKEN_SECONDS,
    expires_at: expiresAt,
    refresh_token: refreshToken,
    user,
  }
}
