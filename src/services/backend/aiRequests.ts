import { createLogger } from '../../config/logger'
import { capitalize } from '../../utils/capitalize'
import { parseRetryAfter } from '../../utils/retryAfter'
import { wait } from '../../utils/wait'
import { withTimeout } from '../../utils/withTimeout'
import { BACKEND_URL } from '../backendClient'
import { getVerifiedSession } from './deviceSession'
import { postToFunction } from './functionCalls'

const logger = createLogger('GeminiService')

export const GEMINI_RETRY_CONFIG = {
  MAX_RETRIES: 5,
  INITIAL_DELAY_MS: 1000,
  MAX_DELAY_MS: 32_000,
  JITTER_FACTOR: 0.2,
} as const

const MAX_PLAIN_ERROR_LENGTH = 200
/** Photos go up whole, perhaps over a weak connection. */
const ANSWER_TIMEOUT_MS = 120_000

/** The AI function's refusal; such a request is not worth repeating as it is. */
export class AiRequestError extends Error {
  constructor(
    message: string,
    readonly status: number,
  ) {
    super(message)
  }
}

/** One request to the AI function, as the person of the verified session. */
export async function postToAi(accessToken: string, body: object, signal?: AbortSignal): Promise<Response> {
  const send = (ownSignal: AbortSignal) => postToFunction('gemini-api', body, accessToken, ownSignal)
  return signal ? send(signal) : runWithin(ANSWER_TIMEOUT_MS, send)
}

/** Ends the work at its limit, whatever it waits for: a phone's broken connection may stay silent for ever. */
export async function runWithin<T>(limitMs: number, work: (signal: AbortSignal) => Promise<T>): Promise<T> {
  const controller = new AbortController()
  try {
    return await withTimeout(work(controller.signal), limitMs)
  } catch (error) {
    controller.abort()
    throw error
  }
}

export function requireAiAddress(): void {
  if (!BACKEND_URL) throw new Error('The backend URL is not configured')
}

/**
 * Asks for a text, and again while the model is busy or the connection fails. `label` names the task in the log:
 * "image analysis".
 */
export async function askForText(body: object, label: string): Promise<string> {
  const { access_token: accessToken } = await getVerifiedSession()
  const { MAX_RETRIES } = GEMINI_RETRY_CONFIG
  const name = capitalize(label)
  let lastError: unknown = null
  for (let attempt = 0; attempt < MAX_RETRIES; attempt++) {
    const isLast = attempt === MAX_RETRIES - 1
    const response = await postToAi(accessToken, body).catch((error) => {
      lastError = error
      return null
    })
    if (response?.status === 429 && !isLast) {
      const delayMs = parseRetryAfter(response) || computeRetryDelay(attempt)
      const seconds = Math.round(delayMs / 1000)
      logger.warn(`Rate limited (429) on ${label}, attempt ${attempt + 1}/${MAX_RETRIES}. Retrying in ${seconds}s`)
      await wait(delayMs)
    } else if (response) {
      if (!response.ok) throw new AiRequestError(await readResponseError(response), response.status)
      const { text } = (await response.json()) as { text?: string }
      return text || 'Analysis unavailable.'
    } else if (!isLast) {
      const delayMs = computeRetryDelay(attempt)
      const seconds = Math.round(delayMs / 1000)
      logger.warn(`${name} failed, attempt ${attempt + 1}/${MAX_RETRIES}. Retrying in ${seconds}s`)
      await wait(delayMs)
    }
  }
  logger.error(`${name} failed after all retries:`, lastError)
  throw lastError ?? new Error(`${name} failed after multiple retries`)
}

/** What a failed answer says about itself. */
export async function readResponseError(response: Response): Promise<string> {
  const body = await response.text().catch(() => 'Unknown error')
  const fallback = `Server error: ${response.status}`
  try {
    const answer = JSON.parse(body) as { error?: string } | null
    return answer?.error || fallback
  } catch {
    return body && body.length < MAX_PLAIN_ERROR_LENGTH ? body : fallback
  }
}

/** The pause before the attempt after this one (0 for the first), a little random so that phones spread out. */
export function computeRetryDelay(attempt: number): number {
  const { INITIAL_DELAY_MS, MAX_DELAY_MS, JITTER_FACTOR } = GEMINI_RETRY_CONFIG
  const baseMs = Math.min(INITIAL_DELAY_MS * 2 ** attempt, MAX_DELAY_MS)
  return baseMs + baseMs * JITTER_FACTOR * Math.random()
}
