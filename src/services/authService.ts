import { Capacitor } from '@capacitor/core'
import type { AuthChangeEvent, Session } from '@supabase/auth-js'
import { createLogger } from '../config/logger'
import { NATIVE_CALLBACK_URL } from '../config/signInAddresses'
import { limitWait } from '../utils/limitWait'
import { type MailLink, readMailLink } from '../utils/mailLink'
import { withTimeout } from '../utils/withTimeout'
import { BACKEND_URL, backendClient } from './backendClient'

const logger = createLogger('Auth')

const ANSWER_TIMEOUT_MS = 10_000
/** The server waits for the mail service. */
const SIGN_UP_TIMEOUT_MS = 30_000
/** Where the client library keeps the session. */
const SESSION_KEY = /^sb-.+-auth-token$/

let isPasswordChanging = false

export type { AuthChangeEvent, Session } from '@supabase/auth-js'

/** Turns the code of a sign-in link into a session, if it can; the auth provider hears of it by the client's event. */
export async function exchangeSignInCode(code: string): Promise<boolean> {
  const answer = await backendClient?.auth.exchangeCodeForSession(code)
  if (answer?.error) logger.warn('The sign-in link opened no session', answer.error)
  return !answer?.error
}

/** Where sign-in providers and e-mail links lead back to. */
function getSignInReturnUrl(path = '/login'): string {
  return Capacitor.isNativePlatform() ? NATIVE_CALLBACK_URL : window.location.origin + path
}

/** The client takes the code out of the address as soon as it has opened a session with it. */
export const wasOpenedByLink = readLinkParameters().size > 0

/** What a sign-in link has left in the page's address. */
export function readLinkParameters(): Map<string, string> {
  const query = new URLSearchParams(window.location.search)
  return new Map([...query].filter(([name]) => name === 'code' || name === 'error_code'))
}

/** The mailed link that an address stands for, if any. */
export function findMailLink(search: string): MailLink | null {
  return readMailLink(search, BACKEND_URL)
}

// The client tells only once that a recovery link was followed, on a quick connection before the app listens.
let hasMissedRecovery = false
const earlyWatch = backendClient?.auth.onAuthStateChange((event) => {
  if (event === 'PASSWORD_RECOVERY') hasMissedRecovery = true
}).data.subscription

/** Calls for every change of the device's session until the returned operation is called. */
export function watchAuthEvents(hear: (event: AuthChangeEvent, session: Session | null) => void): () => void {
  earlyWatch?.unsubscribe()
  const subscription = backendClient?.auth.onAuthStateChange(hear).data.subscription
  if (hasMissedRecovery) hear('PASSWORD_RECOVERY', null)
  hasMissedRecovery = false
  return () => subscription?.unsubscribe()
}

export async function readSession(): Promise<Session | null> {
  const { data, error } = await requireConnection().getSession()
  if (error) throw error
  return data.session
}

/**
 * Whether the account is gone to which the token was given, and not only its session. Asked past the client's `getUser`,
 * which drops whatever session the device holds when that of the token has ended.
 */
export async function isAccountDeleted(accessToken: string): Promise<boolean> {
  const headers = { Authorization: `Bearer ${accessToken}` }
  const answer = await backendClient?.fetchSignedIn(`${BACKEND_URL}/auth/v1/user`, { headers })
  return answer?.status === 403 && (await answer.json()).error_code === 'user_not_found'
}

export async function refreshSession(): Promise<void> {
  const { error } = await requireConnection().refreshSession()
  if (error) throw error
}

/** A connection that hangs counts as lost; an answer that comes later still opens the session. */
export async function signInWithPassword(email: string, password: string): Promise<Session> {
  const request = requireConnection().signInWithPassword({ email: email.trim().toLowerCase(), password })
  const { data, error } = await withTimeout(request, ANSWER_TIMEOUT_MS)
  if (error) throw error
  return data.session
}

/** Whether the address belongs to an account that signs in with Google alone; a failed look-up counts as no. */
export async function isGoogleAccount(email: string): Promise<boolean> {
  const { data, error } = (await backendClient?.rpc('check_is_google_account', {
    p_email: email.trim().toLowerCase(),
  })) ?? { data: false, error: null }
  if (error) logger.warn('Could not look up the kind of account', error)
  return Boolean(data)
}

export interface NewAccount {
  email: string
  password: string
  metadata: Record<string, string | undefined>
  /** The page that the mail's link opens, in the browser. */
  returnPath?: string
}

export interface CreatedAccount {
  userId: string | null
  session: Session | null
  /** The address has an account already, which the backend does not say openly. */
  isTaken: boolean
}

export async function createAccount({ email, password, metadata, returnPath }: NewAccount): Promise<CreatedAccount> {
  const request = requireConnection().signUp({
    email: email.trim(),
    password,
    options: { data: metadata, emailRedirectTo: getSignInReturnUrl(returnPath) },
  })
  const { data, error } = await withTimeout(request, SIGN_UP_TIMEOUT_MS)
  if (error?.message.includes('already registered')) return { userId: null, session: null, isTaken: true }
  if (error) throw error
  return {
    userId: data.user?.id ?? null,
    session: data.session,
    isTaken: data.user?.identities?.length === 0,
  }
}

/** The page leaves for Google and comes back to the given one. */
export async function startGoogleSignIn(returnPath?: string): Promise<void> {
  const { error } = await requireConnection().signInWithOAuth({
    provider: 'google',
    options: { redirectTo: getSignInReturnUrl(returnPath), queryParams: { prompt: 'select_account' } },
  })
  if (error) throw error
}

/**
 * Whatever becomes of the request, only the scope "others" leaves this device a session. Never all at once: whoever closes
 * the office may be on patrol with the phone, which has to call for help.
 */
export async function signOut(scope: 'local' | 'others' = 'local'): Promise<void> {
  try {
    const request = requireConnection().signOut({ scope })
    const { error } = await withTimeout(request, ANSWER_TIMEOUT_MS)
    if (error) throw error
  } catch (error) {
    if (scope !== 'others') forgetSession()
    throw error
  }
}

/** The client keeps a session that it could not end at the server: the next start would sign the person in again. */
function forgetSession(): void {
  for (const key of Object.keys(localStorage)) if (SESSION_KEY.test(key)) localStorage.removeItem(key)
}

/** The link in the mail leads to a new password, and then on to the given page. */
export async function requestPasswordReset(email: string, returnPath?: string): Promise<void> {
  const request = requireConnection().resetPasswordForEmail(email, { redirectTo: getSignInReturnUrl(returnPath) })
  const { error } = await limitWait(request, 'The email may be on its way: look for it before you ask again.')
  if (error) throw error
}

/** Changes the password of the signed-in person. */
export async function updatePassword(password: string): Promise<void> {
  isPasswordChanging = true
  const request = requireConnection()
    .updateUser({ password })
    .finally(() => {
      isPasswordChanging = false
    })
  const { error } = await limitWait(
    request,
    'Your new password may be stored already. Press the button again to be sure.',
  )
  if (error) throw error
}

/** Tells this tab's change from one that the client reports from another tab. */
export function isChangingPassword(): boolean {
  return isPasswordChanging
}

function requireConnection() {
  if (!backendClient) throw new Error('Not connected')
  return backendClient.auth
}
