import { backendClient } from './backendClient'

/** Turns the code of a sign-in link into a session; the auth provider hears of it by the client's event. */
export async function exchangeSignInCode(code: string): Promise<void> {
  await backendClient?.auth.exchangeCodeForSession(code)
}
