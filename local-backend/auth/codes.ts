import { createHash, randomBytes } from 'node:crypto'
import type { Transaction } from '../context.ts'
import { AuthError } from './errors.ts'

export type MailKind = 'signup' | 'recovery'

/** What the browser keeps a secret for, so that only it can turn a code into a session. */
export interface Challenge {
  code_challenge?: string | null
  code_challenge_method?: string | null
}

/** A code for a mail's link; it replaces the one of an earlier mail of the same kind. */
export async function createMailCode(
  transaction: Transaction,
  kind: MailKind,
  userId: string,
  challenge: Challenge,
): Promise<string> {
  await transaction.query('delete from auth.one_time_codes where user_id = $1 and kind = $2', [userId, kind])
  return createCode(transaction, kind, userId, challenge)
}

/** The platform counts its five minutes from the time when the browser asked, also where a mail came in between. */
export function createSignInCode(
  transaction: Transaction,
  userId: string,
  challenge: Challenge,
  askedAt?: string,
): Promise<string> {
  return createCode(transaction, 'sign-in', userId, challenge, askedAt)
}

export async function redeemMailCode(transaction: Transaction, kind: string, code: string) {
  const { rows } = await transaction.query<Challenge & { user_id: string; created_at: string }>(
    `delete from auth.one_time_codes where code = $1 and kind = $2 and kind <> 'sign-in'
       and created_at > now() - interval '1 hour'
     returning user_id, code_challenge, code_challenge_method, created_at`,
    [code, kind],
  )
  return rows[0] ?? null
}

/** The user whom a sign-in code stands for, if the browser knows the secret behind its challenge. */
export async function redeemSignInCode(transaction: Transaction, code: string, verifier: string): Promise<string> {
  const { rows } = await transaction.query<Challenge & { user_id: string }>(
    `delete from auth.one_time_codes where code = $1 and kind = 'sign-in' and created_at > now() - interval '5 minutes'
     returning user_id, code_challenge, code_challenge_method`,
    [code],
  )
  const found = rows[0]
  if (!found) throw new AuthError(404, 'flow_state_not_found', 'invalid flow state, no valid flow state found')
  const isPlain = found.code_challenge_method?.toLowerCase() === 'plain'
  const answer = isPlain ? verifier : createHash('sha256').update(verifier).digest('base64url')
  if (answer === found.code_challenge) return found.user_id
  throw new AuthError(400, 'bad_code_verifier', 'code challenge does not match previously saved code verifier')
}

async function createCode(
  transaction: Transaction,
  kind: string,
  userId: string,
  challenge: Challenge,
  createdAt?: string,
) {
  const code = randomBytes(24).toString('base64url')
  await transaction.query(
    `insert into auth.one_time_codes (code, kind, user_id, code_challenge, code_challenge_method, created_at)
     values ($1, $2, $3, $4, $5, coalesce($6, now()))`,
    [code, kind, userId, challenge.code_challenge ?? null, challenge.code_challenge_method ?? null, createdAt ?? null],
  )
  return code
}
