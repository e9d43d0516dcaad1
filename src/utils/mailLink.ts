export interface MailLink {
  kind: 'signup' | 'recovery'
  /** Works once, as the address does. */
  token: string
  url: string
  /** The page from which the mail was asked for. */
  returnTo: string
}

/** What a mailed link to the sign-in page asks for; null on any other page. Its mails are in `supabase/templates`. */
export function readMailLink(search: string, backendUrl: string): MailLink | null {
  const query = new URLSearchParams(search)
  const token = query.get('token_hash')
  const kind = query.get('type')
  if (!token || (kind !== 'signup' && kind !== 'recovery')) return null
  const returnTo = query.get('redirect_to') ?? ''
  const target = new URLSearchParams({ token, type: kind, redirect_to: returnTo })
  return { kind, token, url: `${backendUrl}/auth/v1/verify?${target}`, returnTo }
}
