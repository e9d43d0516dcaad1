/** What was sent may have arrived all the same: repeat only what has an id of its own. */
export class TimeoutError extends Error {
  readonly kind = 'unreachable'
}

/**
 * Fails when the work takes longer; the work itself goes on, and its result is dropped. No code reads the message.
 */
export async function withTimeout<T>(
  work: Promise<T>,
  timeoutMs: number,
  message = 'No answer before the timeout',
): Promise<T> {
  let timer: ReturnType<typeof setTimeout> | undefined
  const limit = new Promise<never>((_, fail) => {
    timer = setTimeout(() => fail(new TimeoutError(message)), timeoutMs)
  })
  try {
    return await Promise.race([work, limit])
  } finally {
    clearTimeout(timer)
  }
}
