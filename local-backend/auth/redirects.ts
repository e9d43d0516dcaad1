import type { BackendContext } from '../context.ts'

const NATIVE_CALLBACK = 'dad.iverarazororu.ror://callback'
const LOCAL_HOSTS = ['localhost', '127.0.0.1']

/** Where a sign-in may return to; anything else leads to the app's own sign-in page. */
export function chooseRedirect(context: BackendContext, wanted: string | null): URL {
  const signInPage = new URL('/login', context.settings.APP_URL)
  if (!wanted || !URL.canParse(wanted)) return signInPage
  const url = new URL(wanted)
  const isNative = `${url.protocol}//${url.host}${url.pathname}` === NATIVE_CALLBACK
  const isWeb = url.protocol === 'http:' || url.protocol === 'https:'
  const isOwn = url.origin === signInPage.origin || LOCAL_HOSTS.includes(url.hostname)
  return isNative || (isWeb && isOwn) ? url : signInPage
}

export function redirectTo(url: URL, parameters: Record<string, string>): Response {
  for (const [name, value] of Object.entries(parameters)) url.searchParams.set(name, value)
  return new Response(null, { status: 303, headers: { location: url.href } })
}
