import type { Transaction } from '../context.ts'
import { AuthError } from './errors.ts'

export interface AuthUser {
  id: string
  email: string
  email_confirmed_at: string | null
  app_metadata: Record<string, unknown>
  user_metadata: Record<string, unknown>
  identities: { provider: string }[]
}

interface NewUser {
  email: string
  passwordHash: string | null
  provider: 'email' | 'google'
  metadata: Record<string, unknown>
  isConfirmed: boolean
}

const MIN_PASSWORD_LENGTH = 8

// Postgres builds the whole record, so that its times look as on the platform.
const USER_JSON = `json_build_object(
  'id', u.id, 'aud', 'authenticated', 'role', 'authenticated', 'email', u.email, 'phone', '',
  'email_confirmed_at', u.email_confirmed_at, 'confirmed_at', u.email_confirmed_at,
  'confirmation_sent_at', u.confirmation_sent_at,
  'last_sign_in_at', u.last_sign_in_at, 'created_at', u.created_at, 'updated_at', u.updated_at,
  'app_metadata', u.raw_app_meta_data, 'user_metadata', u.raw_user_meta_data, 'is_anonymous', false,
  'identities', coalesce((
    select json_agg(json_build_object(
      'identity_id', i.id, 'id', i.provider_id, 'user_id', i.user_id, 'provider', i.provider,
      'identity_data', i.identity_data, 'created_at', i.created_at, 'updated_at', i.updated_at) order by i.created_at)
    from auth.identities i where i.user_id = u.id), '[]'))`

export async function findUser(transaction: Transaction, column: 'id' | 'email', value: string) {
  const { rows } = await transaction.query<{ user: AuthUser; password: string | null }>(
    `select ${USER_JSON} as user, u.encrypted_password as password from auth.users u where u.${column} = $1`,
    [value],
  )
  return rows[0] ?? null
}

export async function readUser(transaction: Transaction, id: string): Promise<AuthUser> {
  const found = await findUser(transaction, 'id', id)
  if (!found) throw new AuthError(404, 'user_not_found', 'User not found')
  return found.user
}

export async function readUserPage(transaction: Transaction, page: number, perPage: number) {
  const { rows } = await transaction.query<{ user: AuthUser; total: number }>(
    `select ${USER_JSON} as user, (count(*) over ())::int as total from auth.users u
     order by u.created_at desc, u.id limit $1 offset $2`,
    [perPage, (page - 1) * perPage],
  )
  return { users: rows.map((row) => row.user), total: rows[0]?.total ?? 0 }
}

export async function createUser(transaction: Transaction, user: NewUser): Promise<AuthUser> {
  const { rows } = await transaction.query<{ id: string }>(
    `insert into auth.users (id, aud, role, email, encrypted_password, email_confirmed_at,
       raw_app_meta_data, raw_user_meta_data)
     values (gen_random_uuid(), 'authenticated', 'authenticated', $1, $2, case when $3::boolean then now() end, $4, $5)
     returning id`,
    [
      user.email,
      user.passwordHash,
      user.isConfirmed,
      JSON.stringify({ provider: user.provider, providers: [user.provider] }),
      JSON.stringify(user.metadata),
    ],
  )
  const id = String(rows[0]?.id)
  await addIdentity(transaction, id, user.email, user.provider)
  return readUser(transaction, id)
}

export async function addIdentity(transaction: Transaction, userId: string, email: string, provider: string) {
  await transaction.query(
    `insert into auth.identities (provider_id, user_id, provider, identity_data) values ($1, $2, $3, $4)`,
    [userId, userId, provider, JSON.stringify({ sub: userId, email })],
  )
}

export function checkNewPassword(password: unknown): string {
  if (typeof password === 'string' && password.length >= MIN_PASSWORD_LENGTH) return password
  throw new AuthError(422, 'weak_password', `Password should be at least ${MIN_PASSWORD_LENGTH} characters.`, {
    weak_password: { reasons: ['length'] },
  })
}

export function checkEmail(email: unknown): string {
  if (typeof email === 'string' && /^[^\s@]+@[^\s@]+$/.test(email.trim())) return email.trim().toLowerCase()
  throw new AuthError(400, 'validation_failed', 'Unable to validate email address: invalid format')
}
