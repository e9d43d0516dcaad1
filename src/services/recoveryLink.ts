import { createLogger } from '../config/logger'
import { markBrowserOpen } from '../utils/browserSession'
import type { MailLink } from '../utils/mailLink'
import { backendClient } from './backendClient'

const logger = createLogger('Auth')

/**
 * Signs in by the link of a mail for a new password, in whatever browser, and returns the page that comes next; null where that
 * fails. The link's own address would return with a code, which the platform takes for five minutes after the mail was asked for.
 */
export async function openRecoveryLink({ token, returnTo }: MailLink): Promise<string | null> {
  if (!backendClient) return null
  markBrowserOpen()
  const { error } = await backendClient.auth.verifyOtp({ token_hash: token, type: 'recovery' })
  if (error) {
    logger.warn('The link for a new password opened no session', error)
    return null
  }
  const { origin, pathname, search } = new URL(returnTo, window.location.origin)
  return origin === window.location.origin ? pathname + search : '/login'
}
