interface ErrorBody {
  code: string
  message: string
  details?: string | null
  hint?: string | null
}

/** A refusal of the REST interface itself, before or after the database was asked. */
export class RestError extends Error {
  readonly status: number
  readonly body: ErrorBody

  constructor(status: number, body: ErrorBody) {
    super(body.message)
    this.status = status
    this.body = body
  }
}

const STATUS_BY_CODE: Record<string, number> = {
  '23503': 409,
  '23505': 409,
  '25006': 405,
  '42883': 404,
  '42P01': 404,
  '42P17': 500,
}
const STATUS_BY_CLASS: Record<string, number> = { '08': 503, '40': 500, '53': 503, '54': 500, '57': 500, XX: 500 }

/** The platform's answer to any failure of a request; null when the failure is the server's own. */
export function describeFailure(error: unknown, isSignedOut: boolean): RestError | null {
  if (error instanceof RestError) return error
  const { code, message, detail, hint } = error as { code?: string; message: string; detail?: string; hint?: string }
  if (!code || !/^[0-9A-Z]{5}$/.test(code)) return null
  const notAllowed = isSignedOut ? 401 : 403
  const status = code === '42501' ? notAllowed : (STATUS_BY_CODE[code] ?? STATUS_BY_CLASS[code.slice(0, 2)] ?? 400)
  return new RestError(status, { code, message, details: detail ?? null, hint: hint ?? null })
}

export function answerFailure({ status, body }: RestError): Response {
  return Response.json(
    { code: body.code, details: body.details ?? null, hint: body.hint ?? null, message: body.message },
    { status },
  )
}
