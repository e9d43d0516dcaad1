import { ArrowRight } from 'lucide-react'
import { useState } from 'react'
import { classNames } from '../../utils/classNames'
import { MIN_PASSWORD_LENGTH } from '../../utils/passwordStrength'
import { Button } from '../ui/Button'
import { Field } from '../ui/Field'
import { Input } from '../ui/Input'
import { FormAlert } from './FormAlert'
import { InviteBanner } from './InviteBanner'
import { PasswordMeter } from './PasswordMeter'
import { TextButton } from './TextButton'
import type { AuthScreenState } from './useAuthScreen'

/** Opens an agency, or the account that an invitation is for. */
export function SignUpForm({ screen }: { screen: AuthScreenState }) {
  const { form, changeForm } = screen
  const { email, password, confirmPassword, fullName, agencyName } = form
  const { invitation } = screen.invite
  const [isMismatched, setIsMismatched] = useState(false)

  // Typing only ever takes the complaint back; it comes when the field is left.
  function changeConfirmation(confirmation: string) {
    changeForm({ confirmPassword: confirmation })
    if (confirmation === password) setIsMismatched(false)
  }

  const isReady =
    !invitation &&
    Boolean(email && fullName && agencyName) &&
    password.length >= MIN_PASSWORD_LENGTH &&
    confirmPassword === password

  return (
    <form onSubmit={(event) => void screen.signUp(event)} className="auth-fields flex flex-col gap-4">
      {invitation && <InviteBanner invitation={invitation} />}
      {!invitation && (
        <Field id="signup-agency" label="Agency / Org Name">
          <Input
            required
            autoComplete="organization"
            placeholder="Acme Security Co"
            value={agencyName}
            onChange={(event) => changeForm({ agencyName: event.target.value })}
          />
        </Field>
      )}
      <Field id="signup-name" label={invitation ? 'Your Full Name' : 'Admin Full Name'}>
        <Input
          required
          autoComplete="name"
          placeholder="Jordan Rivera"
          value={fullName}
          onChange={(event) => changeForm({ fullName: event.target.value })}
        />
      </Field>
      <Field
        id="signup-email"
        label="Email Address"
        hint={invitation && 'This is the email your invitation was sent to'}
      >
        <Input
          type="email"
          required
          autoComplete="email"
          placeholder="name@example.com"
          value={invitation?.email ?? email}
          readOnly={invitation !== null}
          title={invitation ? 'Email is set from your invitation' : undefined}
          onChange={(event) => changeForm({ email: event.target.value })}
        />
      </Field>
      <div className="grid gap-4 sm:grid-cols-2">
        <Field id="signup-password" label="Password">
          <Input
            type="password"
            required
            minLength={MIN_PASSWORD_LENGTH}
            autoComplete="new-password"
            placeholder="••••••••"
            value={password}
            onChange={(event) => changeForm({ password: event.target.value })}
          />
        </Field>
        <Field
          id="signup-confirm-password"
          label="Confirm"
          error={isMismatched && confirmPassword !== password ? "Passwords don't match" : null}
          messageId="password-mismatch-error"
        >
          <Input
            type="password"
            required
            minLength={MIN_PASSWORD_LENGTH}
            autoComplete="new-password"
            placeholder="••••••••"
            value={confirmPassword}
            onChange={(event) => changeConfirmation(event.target.value)}
            onBlur={() => setIsMismatched(confirmPassword !== '' && confirmPassword !== password)}
          />
        </Field>
      </div>
      {password && <PasswordMeter password={password} />}
      <FormAlert error={screen.auth.error} />
      <Button
        type="submit"
        variant="primary"
        size="lg"
        className={classNames('w-full', isReady && 'drop-shadow-[0_0_14px] drop-shadow-primary/50')}
      >
        {invitation ? (
          'Complete Setup'
        ) : (
          <>
            Create Agency
            <ArrowRight className="size-4" />
          </>
        )}
      </Button>
      <p className="text-center">
        <TextButton onClick={() => screen.switchView('LOGIN')}>
          {invitation ? 'Already have an account? Sign In' : 'Back to Login'}
        </TextButton>
      </p>
    </form>
  )
}
