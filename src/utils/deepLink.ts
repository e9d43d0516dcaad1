import { NATIVE_CALLBACK_URL } from '../config/signInAddresses'

/** The sign-in code of a link that opened the app; only the callback address carries one. */
export function getSignInCode(link: string): string | null {
  return readCallback(link, 'code')
}

/** Whether the backend has sent the person back with nothing but a refusal. */
export function isRefusedLink(link: string): boolean {
  return readCallback(link, 'error_code') !== null
}

function readCallback(link: string, name: string): string | null {
  if (withoutSecrets(link).replace(/\/$/, '') !== NATIVE_CALLBACK_URL) return null
  return new URL(link).searchParams.get(name)
}

/** The link as it may be logged: query and fragment can hold a sign-in code. */
export function withoutSecrets(link: string): string {
  return link.split(/[?#]/, 1)[0] ?? ''
}
