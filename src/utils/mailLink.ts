export interface MailLink {
  kind: 'signup' | 'recovery'
  /** Works once. */
  url: string
}

/** What a mailed link to the sign-in page asks for; null on any other page. Its mails are in `supabase/templates`. */
export function readMailLink(search: string, backendUrl: string): MailLink | null {
  const query = new URLSearchParams(search)
  const token = query.get('token_hash')
  const kind = query.get('type')
  if (!token || (kind !== 'signup' && kind !== 'recovery')) return null
  const target = new URLSearchParams({ token, type: kind, redirect_to: query.get('redirect_to') ?? '' })
  return { kind, url: `${backendUrl}/auth/v1/verify?${target}` }
}
