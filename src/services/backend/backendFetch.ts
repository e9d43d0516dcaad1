import { noteBackendTime } from '../../utils/clock'
import { parseRetryAfter } from '../../utils/retryAfter'
import { withTimeout } from '../../utils/withTimeout'
import { isRehearsing } from './rehearsal'

const FILE_PATH = '/storage/v1/'
const DATA_PATHS = ['/rest/v1/', '/auth/v1/', '/functions/v1/', FILE_PATH]
const SESSION_PATH = '/auth/v1/token'
const SIGN_OUT_PATH = '/auth/v1/logout'
/**
 * Of requests that others wait for. With the answer to a sign-out the client drops whatever session it then holds: after a long
 * wait that is the next person's. And no call for help leaves a phone that has slept before its sign-in is renewed.
 */
const TIME_LIMITS = [
  [SIGN_OUT_PATH, 10_000],
  ['grant_type=refresh_token', 20_000],
] as const
/** By then a write that waits for its answer has been left to the device. */
const LATE_MS = 10_000
/** From here on the platform answers because the backend does not. */
const GATEWAY_FAILURE = 502

/** On the window, at the first prompt answer after a request that failed or took too long: browsers do not tell of that. */
export const LINE_BACK_EVENT = 'tq_line_back'

/** On the page's own clock, which nobody sets back. */
let pauseEndsAt = 0
let isLineBad = false

/** How the backend client sends its requests. */
export async function fetchFromBackend(...request: Parameters<typeof fetch>): Promise<Response> {
  const sentAt = performance.now()
  try {
    const answer = await send(...request)
    noteLine(answer.status >= GATEWAY_FAILURE || performance.now() - sentAt > LATE_MS)
    return answer
  } catch (error) {
    noteLine(true)
    throw error
  }
}

function noteLine(isBad: boolean): void {
  const isBack = isLineBad && !isBad
  isLineBad = isBad
  if (isBack) window.dispatchEvent(new Event(LINE_BACK_EVENT))
}

async function send(...request: Parameters<typeof fetch>): Promise<Response> {
  if (isRehearsing() && isWrite(...request)) return new Response(null, { status: 204 })
  const askedAt = Date.now()
  const sending = fetch(...request)
  const [, limitMs] = TIME_LIMITS.find(([part]) => String(request[0]).includes(part)) ?? []
  const answer = await (limitMs ? withTimeout(sending, limitMs, 'Failed to fetch') : sending)
  notePause(answer)
  // The words of a browser without a connection, so that everybody treats it as such.
  if (isForeignPage(answer)) throw new TypeError('Failed to fetch')
  // The browser keeps stored files, and with them the time at which they came.
  if (!answer.url.includes(FILE_PATH)) noteBackendTime(answer, askedAt)
  return answer.ok && answer.url.includes(SESSION_PATH) ? dateSessionEnd(answer, askedAt) : answer
}

function isWrite(target: Parameters<typeof fetch>[0], options?: RequestInit): boolean {
  return !['GET', 'HEAD'].includes(options?.method ?? 'GET') && !String(target).includes('/auth/v1/')
}

/** How much longer the backend asked to be left alone (ms). */
export function getBackendPauseMs(): number {
  return Math.max(0, pauseEndsAt - performance.now())
}

function notePause(answer: Response): void {
  const pauseMs = answer.ok ? undefined : parseRetryAfter(answer)
  if (pauseMs) pauseEndsAt = Math.max(pauseEndsAt, performance.now() + pauseMs)
}

/**
 * By the backend's time, a phone whose clock runs behind would go on sending a dead token, and one ahead would renew it for
 * every request. So its length counts, from the question on: the phone may sleep until it reads the answer.
 */
async function dateSessionEnd(answer: Response, askedAt: number): Promise<Response> {
  const session = await answer.json()
  const expires_at = Math.floor(askedAt / 1000) + session.expires_in
  // `Response.json` is missing on phones that stay at iOS 16.
  return new Response(JSON.stringify({ ...session, expires_at }), { headers: { 'Content-Type': 'application/json' } })
}

/**
 * Hotels and trains answer every address with a page of their own until somebody signs in there. The client
 * library takes some of these answers, such as an empty 404, for success.
 */
function isForeignPage(answer: Response): boolean {
  if (!DATA_PATHS.some((path) => answer.url.includes(path))) return false
  const type = answer.headers.get('Content-Type') ?? ''
  return type.includes('text/html') || (answer.status === 404 && !type.includes('json'))
}
