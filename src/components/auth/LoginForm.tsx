import { SUPPORT_EMAIL } from '../../config/buildSettings'
import { Button } from '../ui/Button'
import { Field } from '../ui/Field'
import { Input } from '../ui/Input'
import { Notice } from '../ui/Notice'
import { FormAlert } from './FormAlert'
import { LINK_FAILURES } from './linkFailures'
import { TextButton } from './TextButton'
import type { AuthScreenState } from './useAuthScreen'

export function LoginForm({ screen }: { screen: AuthScreenState }) {
  const { auth, form, changeForm, passwordReset, signUpOutcome } = screen
  const isInvited = screen.invite.invitation !== null

  const sendPasswordLink = (
    <TextButton disabled={passwordReset.isSending} onClick={() => void passwordReset.request()}>
      Send New Password Link
    </TextButton>
  )

  return (
    <form onSubmit={(event) => void screen.signIn(event)} className="flex flex-col gap-4">
      {signUpOutcome === 'created' && (
        <Notice tone="success" title="Account Created Successfully">
          Sign in with your new credentials to get started.
        </Notice>
      )}
      {signUpOutcome === 'unconfirmed' && (
        <Notice title={screen.isMailRepeated ? 'Email Sent Again' : 'Confirm Your Email'}>
          {screen.isMailRepeated
            ? 'We sent you a new confirmation email. Only the link in the newest one works.'
            : `We created your ${isInvited ? 'invite ' : ''}account. Open the confirmation email, then sign in here with the password you just set.`}
        </Notice>
      )}
      {screen.isEmailConfirmed && signUpOutcome === null && (
        <Notice tone="success" title="Email Confirmed">
          Sign in with the password you chose. If it is not accepted, choose a new one.
          <p className="mt-2">{sendPasswordLink}</p>
        </Notice>
      )}
      {auth.linkFailure && !screen.isEmailConfirmed && signUpOutcome === null && (
        <Notice tone="warning" title="Link Not Accepted">
          {LINK_FAILURES[auth.linkFailure]} If you have just confirmed your email, sign in below.
          <p className="mt-2">{sendPasswordLink}</p>
        </Notice>
      )}
      <Field id="login-email" label="Email Address">
        <Input
          type="email"
          required
          autoComplete="email"
          placeholder="name@example.com"
          value={form.email}
          onChange={(event) => changeForm({ email: event.target.value })}
        />
      </Field>
      <Field
        id="login-password"
        label="Password"
        labelAction={
          auth.dbConnected && (
            <TextButton disabled={passwordReset.isSending} onClick={() => void passwordReset.request()}>
              {passwordReset.isSending ? 'Sending...' : 'Forgot password?'}
            </TextButton>
          )
        }
      >
        <Input
          type="password"
          required
          autoComplete="current-password"
          placeholder="••••••••"
          value={form.password}
          onChange={(event) => changeForm({ password: event.target.value })}
        />
      </Field>
      {passwordReset.isSent && (
        <Notice title="Check Your Email">
          If an account exists for that email, we've sent a password reset link.
          <p className="mt-2">
            Nothing comes? Write to{' '}
            <a href={`mailto:${SUPPORT_EMAIL}`} className="font-medium wrap-anywhere text-primary hover:underline">
              {SUPPORT_EMAIL}
            </a>
            .
          </p>
        </Notice>
      )}
      <FormAlert error={auth.error} />
      <Button type="submit" variant="primary" size="lg" className="w-full">
        Sign In
      </Button>
      {!(isInvited && signUpOutcome === 'created') && (
        <p className="text-center text-sm text-muted-foreground">
          {isInvited ? 'Need to create your invite account? ' : 'New Agency? '}
          <TextButton onClick={() => screen.switchView('SIGNUP')}>
            {isInvited ? 'Continue Setup' : 'Create Account'}
          </TextButton>
        </p>
      )}
    </form>
  )
}
