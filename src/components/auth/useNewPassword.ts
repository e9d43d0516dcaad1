import { type FormEvent, useRef, useState } from 'react'
import { createLogger } from '../../config/logger'
import { useAuth } from '../../providers/AuthProvider'
import { useToast } from '../../providers/ToastProvider'
import { updatePassword } from '../../services/authService'
import { readFailureMessage } from '../../utils/describeFailure'
import { toErrorObject } from '../../utils/errors'
import { isNetworkError, isPassingFailure } from '../../utils/networkErrors'
import { MIN_PASSWORD_LENGTH } from '../../utils/passwordStrength'

const logger = createLogger('AuthScreen')

const READING_TIME_MS = 2000

export function useNewPassword() {
  const { clearPasswordRecovery, logout } = useAuth()
  const toast = useToast()
  const [password, setPassword] = useState('')
  const [confirmation, setConfirmation] = useState('')
  const [status, setStatus] = useState<'editing' | 'saving' | 'done'>('editing')
  const [error, setError] = useState<string | null>(null)

  /** Perhaps stored: the answer to it was lost. */
  const sentPassword = useRef<string | null>(null)

  const canSave = password.length >= MIN_PASSWORD_LENGTH && password === confirmation

  async function save(event: FormEvent) {
    event.preventDefault()
    if (!canSave || status !== 'editing') return
    setStatus('saving')
    setError(null)
    try {
      const wasStored = await updatePassword(password).then(
        () => false,
        (failure) => {
          if (sentPassword.current === password && toErrorObject(failure).code === 'same_password') return true
          throw failure
        },
      )
      setStatus('done')
      toast.success(
        'Password Updated',
        'Your password has been changed successfully. Your other devices are signed out. Sign in again on your phone: until then, it neither calls for help nor rings for others.',
      )
      // The provider hears only of an answer that arrives.
      if (wasStored) setTimeout(clearPasswordRecovery, READING_TIME_MS)
    } catch (failure) {
      if (isNetworkError(failure) || isPassingFailure(failure)) sentPassword.current = password
      logger.error('Password update failed', failure)
      setError(readFailureMessage(failure, 'Failed to update password. Please try again.'))
      setStatus('editing')
    }
  }

  function cancel() {
    clearPasswordRecovery()
    void logout()
  }

  return { password, setPassword, confirmation, setConfirmation, status, error, canSave, save, cancel }
}
