import { INVITE_CONFIRMATION_PENDING_KEY, INVITE_SIGNUP_SUCCESS_KEY } from '../../config/storageKeys'

/** How a sign-up ended that left nobody signed in. */
export type SignUpOutcome = 'created' | 'unconfirmed'

/** Reads what the sign-up left behind, and removes it: the person is told once. */
export function takeSignUpOutcome(): SignUpOutcome | null {
  if (takeFlag(INVITE_SIGNUP_SUCCESS_KEY)) return 'created'
  return takeFlag(INVITE_CONFIRMATION_PENDING_KEY) ? 'unconfirmed' : null
}

function takeFlag(key: string): boolean {
  const isSet = sessionStorage.getItem(key) !== null
  sessionStorage.removeItem(key)
  return isSet
}
