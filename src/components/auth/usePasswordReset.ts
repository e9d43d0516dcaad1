import { useState } from 'react'
import { createLogger } from '../../config/logger'
import { useAuth } from '../../providers/AuthProvider'
import { requestPasswordReset } from '../../services/authService'
import { readFailureMessage } from '../../utils/describeFailure'
import { NetworkError, toErrorObject } from '../../utils/errors'
import { isNetworkError, isPassingFailure } from '../../utils/networkErrors'

const logger = createLogger('AuthScreen')

/** Asks for a mail with a link that leads to a new password, and from there to the given page. */
export function usePasswordReset(email: string, returnPath?: string) {
  const { setError } = useAuth()
  const [isSending, setIsSending] = useState(false)
  const [isSent, setIsSent] = useState(false)

  async function request() {
    if (!email) {
      setError('Enter your email address above, then click "Forgot password?"')
      return
    }
    setIsSending(true)
    setError(null)
    try {
      await requestPasswordReset(email, returnPath)
      setIsSent(true)
    } catch (error) {
      logger.error('Password reset failed', error)
      // The same answer after a refusal, or anybody could test which addresses have an account. Only those are told to
      // wait before they get another link.
      const isTooSoon = toErrorObject(error).status === 429
      if (!isTooSoon && (isNetworkError(error) || isPassingFailure(error))) {
        setError(readFailureMessage(error, new NetworkError().message))
      } else setIsSent(true)
    }
    setIsSending(false)
  }

  return { isSending, isSent, request }
}
