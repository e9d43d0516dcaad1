import { type FormEvent, useState } from 'react'
import { createLogger } from '../../config/logger'
import { useAuth } from '../../providers/AuthProvider'
import { useToast } from '../../providers/ToastProvider'
import { updatePassword } from '../../services/authService'
import { readFailureMessage } from '../../utils/describeFailure'
import { MIN_PASSWORD_LENGTH } from '../../utils/passwordStrength'

const logger = createLogger('AuthScreen')

export function useNewPassword() {
  const { clearPasswordRecovery, logout } = useAuth()
  const toast = useToast()
  const [password, setPassword] = useState('')
  const [confirmation, setConfirmation] = useState('')
  const [status, setStatus] = useState<'editing' | 'saving' | 'done'>('editing')
  const [error, setError] = useState<string | null>(null)

  const canSave = password.length >= MIN_PASSWORD_LENGTH && password === confirmation

  async function save(event: FormEvent) {
    event.preventDefault()
    if (!canSave || status !== 'editing') return
    setStatus('saving')
    setError(null)
    try {
      await updatePassword(password)
      setStatus('done')
      toast.success('Password Updated', 'Your password has been changed successfully.')
    } catch (failure) {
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
