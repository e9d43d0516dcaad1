import { wait } from './wait'

const LONGEST_DELAY_MS = 30_000

/** Repeats a failing operation after 1, 2 and 4 seconds; its last error is thrown. */
export async function withRetry<Result>(
  operation: () => Promise<Result>,
  retries = 3,
  baseDelayMs = 1000,
): Promise<Result> {
  for (let attempt = 0; ; attempt++) {
    try {
      return await operation()
    } catch (error) {
      if (attempt >= retries) throw error instanceof Error ? error : new Error(String(error))
    }
    await wait(Math.min(baseDelayMs * 2 ** attempt, LONGEST_DELAY_MS))
  }
}
