import { type FormEvent, useEffect, useLayoutEffect, useState } from 'react'
import { useLocation, useNavigate } from 'react-router'
import { DEMO_PASSWORD } from '../../config/demoAccounts'
import { AGREED_INVITE_KEY } from '../../config/storageKeys'
import { useAuth } from '../../providers/AuthProvider'
import { useData } from '../../providers/DataProvider'
import { useToast } from '../../providers/ToastProvider'
import type { AuthView, SignUpRequest } from '../../types/auth'
import { UserRole } from '../../types/user'
import { evaluatePasswordStrength } from '../../utils/passwordStrength'
import { takeSignUpOutcome } from './signUpOutcome'
import { isSameEmail, useInvite } from './useInvite'
import { usePasswordReset } from './usePasswordReset'

export type AuthScreenState = ReturnType<typeof useAuthScreen>

export function useAuthScreen() {
  const auth = useAuth()
  const { users } = useData()
  const toast = useToast()
  const navigate = useNavigate()
  const { pathname, search } = useLocation()
  const query = new URLSearchParams(search)
  const isInvitePage = pathname === '/auth/accept-invite'
  const invite = useInvite(query.get('token') ?? '', isInvitePage)
  const { invitation } = invite

  const [form, setForm] = useState(() => startForm(query))
  const [signUpOutcome, setSignUpOutcome] = useState(takeSignUpOutcome)
  /** How often a mail was sent to confirm the address. */
  const [mailCount, setMailCount] = useState(0)
  /** Goes before the provider's choice; only invitations need it. */
  const [chosenView, setChosenView] = useState<AuthView | null>(null)
  const returnPath = isInvitePage ? pathname + search : undefined
  const passwordReset = usePasswordReset(form.email, returnPath)

  const changeForm = (changes: Partial<SignUpRequest>) => setForm((current) => ({ ...current, ...changes }))

  useEffect(() => {
    if (!invitation) return
    const { email, name, role, ownerId, organizationId } = invitation
    setForm((current) => ({ ...current, email, fullName: name, role, ownerId, organizationId, isInvite: true }))
  }, [invitation])

  const wantsSignUpAtStart = !isInvitePage && query.get('view') === 'signup'
  const { setAuthView } = auth
  useLayoutEffect(() => {
    if (wantsSignUpAtStart) setAuthView('SIGNUP')
  }, [wantsSignUpAtStart, setAuthView])

  // Whoever already has an account answers the invitation by signing in.
  const hasAccount = auth.linkFailure !== null || saysAccountExists(auth.error) || wasSetUpHere(query.get('token'))
  const mustSignIn = isInvitePage && (signUpOutcome !== null || hasAccount)
  useLayoutEffect(() => {
    if (mustSignIn) setChosenView('LOGIN')
  }, [mustSignIn])

  function switchView(view: AuthView) {
    auth.setError(null)
    if (invitation) setChosenView(view)
    else auth.setAuthView(view)
  }

  async function signIn(event: FormEvent) {
    event.preventDefault()
    if (auth.isLoading) return
    setSignUpOutcome(null)
    if (invitation && !isSameEmail(form.email, invitation.email)) {
      // The invitation's page would sign this person out again at once.
      toast.info('Invitation Still Open', `It is for ${invitation.email}. Open its link again to accept it.`)
      await navigate(`/login?email=${encodeURIComponent(form.email)}`, { replace: true })
    }
    await auth.login(form.email, form.password, users)
  }

  async function signUp(event: FormEvent) {
    event.preventDefault()
    if (auth.isLoading) return
    setSignUpOutcome(null)
    if (evaluatePasswordStrength(form.password).strength === 'weak') {
      auth.setError(
        'Please choose a stronger password (at least 8 characters with a mix of letters, numbers, and symbols)',
      )
      return
    }
    // At the sign-in form the person may have typed another address.
    await auth.signUp({ ...form, email: invitation?.email ?? form.email })
    const outcome = takeSignUpOutcome()
    setSignUpOutcome(outcome)
    if (outcome === 'unconfirmed') setMailCount((count) => count + 1)
    // A further sign-up has sent the mail again.
    if (outcome && isInvitePage) setChosenView('LOGIN')
  }

  function fillDemoAccount(email: string) {
    changeForm({ email, password: DEMO_PASSWORD, isInvite: false })
    auth.setAuthView('LOGIN')
  }

  return {
    auth,
    invite,
    form,
    changeForm,
    view: chosenView ?? (isInvitePage && invitation ? 'SIGNUP' : auth.authView),
    switchView,
    signUpOutcome,
    isMailRepeated: mailCount > 1,
    /** Only the sign-in is held back, from a browser that did not ask for the link. */
    isEmailConfirmed: auth.linkFailure === 'elsewhere' && (isInvitePage || query.has('confirmed')),
    signIn,
    signUp,
    signInWithGoogle: () => auth.googleLogin(form.agencyName, users, returnPath),
    passwordReset,
    fillDemoAccount,
  }
}

function startForm(query: URLSearchParams): SignUpRequest {
  return {
    email: query.get('email') ?? '',
    password: '',
    confirmPassword: '',
    fullName: query.get('name') ?? '',
    agencyName: query.get('agency') ?? '',
    role: UserRole.ADMIN,
    isInvite: false,
    inviteToken: query.get('token') || undefined,
  }
}

/** And waits for the confirmation of its address. */
function wasSetUpHere(token: string | null): boolean {
  return token !== null && localStorage.getItem(AGREED_INVITE_KEY) === token
}

function saysAccountExists(error: string | null): boolean {
  return /already has an account|already exists/i.test(error ?? '')
}
