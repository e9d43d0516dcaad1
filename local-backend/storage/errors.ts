/** A refusal as the platform's storage words it: HTTP 400, the actual status inside the body. */
export class StorageError extends Error {
  constructor(
    readonly statusCode: number,
    readonly code: string,
    message: string,
  ) {
    super(message)
  }

  toResponse(): Response {
    const body = { statusCode: String(this.statusCode), error: this.code, message: this.message }
    return Response.json(body, { status: 400 })
  }
}

/** Row rules and keys of storage.objects decide about files; this tells their refusals apart. */
export function describeRowError(error: unknown): StorageError | null {
  const { code, message } = error as { code?: string; message?: string }
  if (code === '23505') return new StorageError(409, 'Duplicate', 'The resource already exists')
  if (code === '42501') return new StorageError(403, 'Unauthorized', message ?? 'Access denied')
  return null
}
