import { KeyRound } from 'lucide-react'
import { classNames } from '../../utils/classNames'
import { evaluatePasswordStrength } from '../../utils/passwordStrength'
import { Button } from '../ui/Button'
import { Field } from '../ui/Field'
import { Input } from '../ui/Input'
import { Notice } from '../ui/Notice'
import { AuthFrame } from './AuthFrame'
import { FormAlert } from './FormAlert'
import { useNewPassword } from './useNewPassword'

const STRENGTH_LOOKS = { weak: 'text-destructive', fair: 'text-warning', strong: 'text-success' }

export function SetNewPasswordCard() {
  const card = useNewPassword()
  const { password, confirmation, status } = card
  const { strength, message } = evaluatePasswordStrength(password)

  return (
    <AuthFrame title="Set New Password" description="Enter your new password below.">
      {status === 'done' ? (
        <Notice tone="success">Password updated. Redirecting...</Notice>
      ) : (
        <form onSubmit={(event) => void card.save(event)} className="flex flex-col gap-4">
          <Field
            id="new-password"
            label="New Password"
            hint={password && <span className={classNames(STRENGTH_LOOKS[strength])}>{message}</span>}
          >
            <Input
              type="password"
              required
              autoFocus
              autoComplete="new-password"
              placeholder="Enter new password"
              value={password}
              onChange={(event) => card.setPassword(event.target.value)}
            />
          </Field>
          <Field
            id="confirm-password"
            label="Confirm Password"
            error={confirmation && confirmation !== password ? 'Passwords do not match' : null}
          >
            <Input
              type="password"
              required
              autoComplete="new-password"
              placeholder="Confirm new password"
              value={confirmation}
              onChange={(event) => card.setConfirmation(event.target.value)}
            />
          </Field>
          <FormAlert error={card.error} />
          <Button
            type="submit"
            variant="primary"
            size="lg"
            icon={KeyRound}
            disabled={!card.canSave}
            isBusy={status === 'saving'}
          >
            {status === 'saving' ? 'Updating...' : 'Update Password'}
          </Button>
          <Button variant="ghost" size="lg" disabled={status === 'saving'} onClick={card.cancel}>
            Cancel
          </Button>
        </form>
      )}
    </AuthFrame>
  )
}
