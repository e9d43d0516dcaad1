import { Capacitor } from '@capacitor/core'
import { NATIVE_CALLBACK_URL } from '../config/signInAddresses'
import { backendClient } from './backendClient'

/** Turns the code of a sign-in link into a session; the auth provider hears of it by the client's event. */
export async function exchangeSignInCode(code: string): Promise<void> {
  await backendClient?.auth.exchangeCodeForSession(code)
}

/** Where sign-in providers and e-mail links lead back to. */
export function getSignInReturnUrl(): string {
  return Capacitor.isNativePlatform() ? NATIVE_CALLBACK_URL : `${window.location.origin}/login`
}

export async function requestPasswordReset(email: string): Promise<void> {
  const { error } = await requireConnection().resetPasswordForEmail(email, { redirectTo: getSignInReturnUrl() })
  if (error) throw error
}

/** Changes the password of the signed-in person. */
export async function updatePassword(password: string): Promise<void> {
  const { error } = await requireConnection().updateUser({ password })
  if (error) throw error
}

function requireConnection() {
  if (!backendClient) throw new Error('Not connected')
  return backendClient.auth
}
