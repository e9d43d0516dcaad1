import type { BackendContext, Transaction } from '../context.ts'
import { type Challenge, createMailCode, createSignInCode, type MailKind, redeemMailCode } from './codes.ts'
import { AuthError } from './errors.ts'
import { chooseRedirect, redirectTo } from './redirects.ts'
import type { AuthRequest } from './request.ts'
import { openSession } from './sessions.ts'
import { type AuthUser, checkEmail, findUser } from './users.ts'

const TEXTS = {
  signup: { subject: 'Confirm your email address', link: 'Confirm email address' },
  recovery: { subject: 'Reset your password', link: 'Choose a new password' },
}

export async function sendRecoveryMail({ context, query, body }: AuthRequest): Promise<Response> {
  const email = checkEmail(body.email)
  await context.database.ownerTransaction(async (transaction) => {
    const found = await findUser(transaction, 'email', email)
    if (found) await mailLink(context, transaction, found.user, 'recovery', body, query.get('redirect_to'))
  })
  // The same answer without an account, or anybody could test which addresses have one.
  return Response.json({})
}

/** Puts the mail with its link in the outbox, where the server's console and the tests find it. */
export async function mailLink(
  context: BackendContext,
  transaction: Transaction,
  user: AuthUser,
  kind: MailKind,
  challenge: Challenge,
  returnTo: string | null,
): Promise<void> {
  const query = new URLSearchParams({
    token_hash: await createMailCode(transaction, kind, user.id, challenge),
    type: kind,
    redirect_to: chooseRedirect(context, returnTo).href,
  })
  const url = `${chooseRedirect(context, null).href}?${query}`
  const { subject, link } = TEXTS[kind]
  const html = `<h2>${subject}</h2><p><a href="${url.replaceAll('&', '&amp;')}">${link}</a></p>`
  await transaction.query("insert into public.outbox (kind, user_id, payload) values ('email', $1, $2)", [
    user.id,
    JSON.stringify({ to: [user.email], subject, html, text: `${link}: ${url}` }),
  ])
}

/** Confirms the address and returns to the app, which exchanges the code for a session. */
export async function followMailLink({ context, query }: AuthRequest): Promise<Response> {
  const page = chooseRedirect(context, query.get('redirect_to'))
  return context.database.ownerTransaction(async (transaction) => {
    const redeemed = await redeemMailCode(transaction, query.get('type') ?? '', query.get('token') ?? '')
    if (!redeemed) {
      return redirectTo(page, {
        error: 'access_denied',
        error_code: 'otp_expired',
        error_description: 'Email link is invalid or has expired',
      })
    }
    await confirmEmail(transaction, redeemed.user_id)
    // Without a challenge no browser could redeem a code: the person signs in with the password.
    if (!redeemed.code_challenge) return redirectTo(page, {})
    const code = await createSignInCode(transaction, redeemed.user_id, redeemed, redeemed.created_at)
    return redirectTo(page, { code })
  })
}

/** Signs in at once, without the way over a code. */
export function openMailLink({ context, body }: AuthRequest): Promise<Response> {
  return context.database.ownerTransaction(async (transaction) => {
    const redeemed = await redeemMailCode(transaction, String(body.type), String(body.token_hash))
    if (!redeemed) throw new AuthError(403, 'otp_expired', 'Email link is invalid or has expired')
    await confirmEmail(transaction, redeemed.user_id)
    return Response.json(await openSession(context, transaction, redeemed.user_id))
  })
}

export async function confirmEmail(transaction: Transaction, userId: string): Promise<void> {
  await transaction.query(
    'update auth.users set email_confirmed_at = coalesce(email_confirmed_at, now()) where id = $1',
    [userId],
  )
}
