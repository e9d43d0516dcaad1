/** A refusal whose text the person reads. 401 is kept for a dead session: the app refreshes it and tries again. */
export class Refusal extends Error {
  constructor(
    readonly status: number,
    message: string,
    readonly retryAfterS?: number,
  ) {
    super(message)
  }
}

export type Body = Record<string, unknown>

/** Returns the answer as a record, or a whole `Response` for files. */
type Handler = (body: Body, request: Request) => Promise<object>

const CORS_HEADERS = {
  'access-control-allow-origin': '*',
  'access-control-allow-headers': 'authorization, apikey, content-type, x-client-info',
  'access-control-expose-headers': 'Retry-After',
  // Without it browsers ask for leave before every single call, and each time a function has to answer.
  'access-control-max-age': '3600',
}

/**
 * For functions called with `functions.invoke`. The client library hides the text of a failure status,
 * so refusals answer 200 with `error`.
 */
export function answerInvoke(handler: Handler): (request: Request) => Promise<Response> {
  return (request) => answer(handler, request, (refusal) => (refusal.status === 401 ? 401 : 200))
}

/** For functions called with a request of the app's own: refusals answer their status with `error`. */
export function answerPost(handler: Handler): (request: Request) => Promise<Response> {
  return (request) => answer(handler, request, (refusal) => refusal.status)
}

export function requireText(body: Body, key: string): string {
  const value = body[key]
  if (typeof value === 'string' && value.trim()) return value
  throw new Refusal(400, `"${key}" is missing`)
}

export function requireId(body: Body, key: string): string {
  const value = body[key]
  if (isId(value)) return value
  throw new Refusal(400, `"${key}" is not a valid id`)
}

export function isId(value: unknown): value is string {
  return typeof value === 'string' && /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i.test(value)
}

export function isEmailAddress(text: string): boolean {
  // No address is longer, and the pattern takes ever more time for long texts.
  return text.length <= 254 && /^[^\s@,;<>]+@[^\s@,;<>]+\.[^\s@,;<>]+$/.test(text)
}

/** The seconds that a service outside asks to wait. */
export function readRetryAfter(response: Response): number | undefined {
  return Number(response.headers.get('retry-after')) || undefined
}

async function answer(
  handler: Handler,
  request: Request,
  chooseStatus: (refusal: Refusal) => number,
): Promise<Response> {
  if (request.method === 'OPTIONS') return new Response(null, { status: 204, headers: CORS_HEADERS })
  try {
    const result = await handler(await readBody(request), request)
    return withCors(result instanceof Response ? result : Response.json(result))
  } catch (error) {
    if (error instanceof Refusal) return withCors(answerRefusal(error, chooseStatus(error)))
    console.error(new URL(request.url).pathname, error)
    return withCors(Response.json({ error: 'The server could not complete the request.' }, { status: 500 }))
  }
}

async function readBody(request: Request): Promise<Body> {
  const body: unknown = await request.json().catch(() => null)
  return typeof body === 'object' && body !== null ? (body as Body) : {}
}

function answerRefusal(refusal: Refusal, status: number): Response {
  const headers = refusal.retryAfterS ? { 'retry-after': String(refusal.retryAfterS) } : undefined
  return Response.json({ error: refusal.message }, { status, headers })
}

function withCors(response: Response): Response {
  for (const [name, value] of Object.entries(CORS_HEADERS)) response.headers.set(name, value)
  return response
}
