import { randomUUID } from 'node:crypto'
import { createSignInCode, redeemSignInCode } from './codes.ts'
import { AuthError } from './errors.ts'
import { confirmEmail, mailLink } from './mailLinks.ts'
import { hashPassword, isPasswordOf } from './passwords.ts'
import { chooseRedirect, redirectTo } from './redirects.ts'
import { type AuthRequest, mustConfirmEmail } from './request.ts'
import { openSession, refreshSession } from './sessions.ts'
import { addIdentity, checkEmail, checkNewPassword, createUser, findUser, readUser } from './users.ts'

const GOOGLE_TEST_ACCOUNT = 'google@demo.test'

export async function signUp({ context, query, body }: AuthRequest): Promise<Response> {
  const email = checkEmail(body.email)
  const passwordHash = await hashPassword(checkNewPassword(body.password))
  const metadata = { ...(body.data as object), email }
  const mustConfirm = mustConfirmEmail(context, email)
  return context.database.ownerTransaction(async (transaction) => {
    const existing = (await findUser(transaction, 'email', email))?.user
    if (existing && !mustConfirm) throw new AuthError(422, 'user_already_exists', 'User already registered')
    if (existing?.email_confirmed_at) return answerLikeNewUser(email, metadata)

    const user =
      existing ??
      (await createUser(transaction, { email, passwordHash, provider: 'email', metadata, isConfirmed: !mustConfirm }))
    if (!mustConfirm) return Response.json(await openSession(context, transaction, user.id))
    await mailLink(context, transaction, user, 'signup', body, query.get('redirect_to'))
    await transaction.query('update auth.users set confirmation_sent_at = now() where id = $1', [user.id])
    return Response.json(await readUser(transaction, user.id))
  })
}

export function issueToken(request: AuthRequest): Promise<Response> {
  switch (request.query.get('grant_type')) {
    case 'password':
      return signInWithPassword(request)
    case 'refresh_token':
      return refresh(request)
    case 'pkce':
      return exchangeCode(request)
    default:
      throw new AuthError(400, 'validation_failed', 'unsupported_grant_type')
  }
}

/** Stands in for the provider's page: signs a test account in at once, or the one given as `login_hint`. */
export async function signInWithGoogle({ context, query }: AuthRequest): Promise<Response> {
  const challenge = {
    code_challenge: query.get('code_challenge'),
    code_challenge_method: query.get('code_challenge_method'),
  }
  if (query.get('provider') !== 'google' || !challenge.code_challenge) {
    throw new AuthError(400, 'validation_failed', 'Unsupported provider or missing code challenge')
  }
  const email = checkEmail(query.get('login_hint') ?? context.settings.GOOGLE_TEST_ACCOUNT ?? GOOGLE_TEST_ACCOUNT)
  const name = email.slice(0, email.indexOf('@'))
  return context.database.ownerTransaction(async (transaction) => {
    const user =
      (await findUser(transaction, 'email', email))?.user ??
      (await createUser(transaction, {
        email,
        passwordHash: null,
        provider: 'google',
        metadata: { full_name: name, name, email, email_verified: true },
        isConfirmed: true,
      }))
    if (!user.identities.some(({ provider }) => provider === 'google')) {
      await addIdentity(transaction, user.id, email, 'google')
    }
    // Google vouches for the address.
    await confirmEmail(transaction, user.id)
    const page = chooseRedirect(context, query.get('redirect_to'))
    return redirectTo(page, { code: await createSignInCode(transaction, user.id, challenge) })
  })
}

async function signInWithPassword({ context, body }: AuthRequest): Promise<Response> {
  const { database } = context
  const email = String(body.email).toLowerCase()
  const found = await database.ownerTransaction((transaction) => findUser(transaction, 'email', email))
  if (!found || !(await isPasswordOf(found.password, String(body.password)))) {
    throw new AuthError(400, 'invalid_credentials', 'Invalid login credentials')
  }
  if (!found.user.email_confirmed_at) throw new AuthError(400, 'email_not_confirmed', 'Email not confirmed')
  return Response.json(
    await database.ownerTransaction((transaction) => openSession(context, transaction, found.user.id)),
  )
}

async function refresh({ context, body }: AuthRequest): Promise<Response> {
  const session = await context.database.ownerTransaction((transaction) =>
    refreshSession(context, transaction, String(body.refresh_token)),
  )
  if (session) return Response.json(session)
  throw new AuthError(400, 'refresh_token_already_used', 'Invalid Refresh Token: Already Used')
}

async function exchangeCode({ context, body }: AuthRequest): Promise<Response> {
  return context.database.ownerTransaction(async (transaction) => {
    const userId = await redeemSignInCode(transaction, String(body.auth_code), String(body.code_verifier))
    return Response.json(await openSession(context, transaction, userId))
  })
}

/** Keeps secret that the address has an account; only the empty list of identities tells the app. */
function answerLikeNewUser(email: string, metadata: object): Response {
  const now = new Date().toISOString()
  return Response.json({
    id: randomUUID(),
    aud: 'authenticated',
    role: '',
    email,
    phone: '',
    confirmation_sent_at: now,
    app_metadata: { provider: 'email', providers: ['email'] },
    user_metadata: metadata,
    identities: [],
    created_at: now,
    updated_at: now,
  })
}
