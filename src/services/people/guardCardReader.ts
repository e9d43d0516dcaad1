import { AI_VISION_MODEL_ID } from '../../config/constants'
import { createLogger } from '../../config/logger'
import type { GuardCardType } from '../../types/user'
import { getErrorMessage } from '../../utils/errors'
import { wait } from '../../utils/wait'
import { TimeoutError } from '../../utils/withTimeout'
import { AiRequestError, postToAi, readResponseError, requireAiAddress } from '../backend/aiRequests'
import { getVerifiedSession } from '../backend/deviceSession'

const logger = createLogger('GeminiService')

const MAX_ATTEMPTS = 3
const FIRST_DELAY_MS = 1000

/** What the AI has read on a guard licence card. */
export interface GuardCardExtractionResult {
  number: string
  /** Milliseconds; 0 when none was read. */
  expiration: number
  type: GuardCardType
  nameOnCard: string
  valid: boolean
  reason?: string
  confidence?: string
  issues?: string[]
}

interface CardAnswer {
  cardNumber?: string
  expiration?: unknown
  type?: string
  nameOnCard?: string
  valid?: unknown
  reason?: string
  confidence?: string
  issues?: string[]
}

/** Reads both sides of a card. With a session it never throws: a failure is a card that is not valid. */
export async function extractGuardCardData(
  frontImage: string,
  backImage: string,
  officerName: string,
): Promise<GuardCardExtractionResult> {
  requireAiAddress()
  const { access_token: accessToken } = await getVerifiedSession()
  const body = {
    action: 'extractGuardCardData',
    imageBase64: frontImage,
    backImageBase64: backImage,
    officerName,
    model: AI_VISION_MODEL_ID,
  }
  let lastError: unknown
  for (let attempt = 0; attempt < MAX_ATTEMPTS; attempt++) {
    try {
      const extraction = toExtraction(await requestCard(accessToken, body))
      logOutcome(extraction)
      return extraction
    } catch (error) {
      lastError = error
      if (error instanceof AiRequestError && error.status < 500) break
      logger.warn(`Guard card extraction attempt ${attempt + 1}/${MAX_ATTEMPTS} failed:`, getErrorMessage(error))
      if (attempt < MAX_ATTEMPTS - 1) await wait(FIRST_DELAY_MS * 2 ** attempt)
    }
  }
  logger.error('Guard card extraction failed after all retries:', lastError)
  return describeFailure(lastError)
}

async function requestCard(accessToken: string, body: object): Promise<CardAnswer> {
  const response = await postToAi(accessToken, body)
  if (response.ok) return response.json()
  const { status } = response
  const text = await readResponseError(response)
  if (status < 500) logger.error(`Guard card extraction auth/client error (${status}):`, text)
  else logger.warn(`Guard card extraction server error (${status}):`, text)
  throw new AiRequestError(text, status)
}

function toExtraction(answer: CardAnswer): GuardCardExtractionResult {
  const expiration = readExpiration(answer.expiration)
  // Without its last day a card opens no patrol, so a person has to look at it.
  const isUndated = answer.valid === true && expiration === 0
  return {
    number: answer.cardNumber || '',
    expiration,
    type: answer.type === 'ARMED' ? 'ARMED' : 'UNARMED',
    nameOnCard: answer.nameOnCard || '',
    valid: answer.valid === true && !isUndated,
    reason: isUndated ? 'No expiration date could be read on the card.' : answer.reason,
    confidence: answer.confidence,
    issues: answer.issues,
  }
}

function readExpiration(text: unknown): number {
  if (typeof text !== 'string' || !text.trim()) return 0
  const time = Date.parse(text)
  if (!Number.isNaN(time)) return time
  logger.warn('Invalid expiration date format from backend:', text)
  return 0
}

/** The full number of a licence never reaches the log. */
function logOutcome({ valid, type, confidence, number, reason }: GuardCardExtractionResult): void {
  if (!valid) {
    logger.warn('Guard card validation failed', reason)
    return
  }
  const maskedNumber = number ? `***${number.slice(-4)}` : 'N/A'
  logger.info('Guard card extracted successfully', { type, confidence, number: maskedNumber })
}

const FAILURE_REASONS: [RegExp, string][] = [
  [/GEMINI_API_KEY/, 'AI service is not properly configured. Please contact support.'],
  [/not authenticated|Session expired/, 'Your session has expired. Please log out and log back in.'],
  [/timeout|DEADLINE/, 'The analysis timed out. Please try again with a clearer image.'],
  [/rate|quota/, 'Service is temporarily busy. Please wait a moment and try again.'],
]
const FAILURE = 'Failed to analyze guard card after multiple attempts. Please try again or contact support.'

function describeFailure(error: unknown): GuardCardExtractionResult {
  const message = getErrorMessage(error, 'Unknown error')
  const words = error instanceof TimeoutError ? 'timeout' : message
  return {
    number: '',
    expiration: 0,
    type: 'UNARMED',
    nameOnCard: '',
    valid: false,
    reason: FAILURE_REASONS.find(([pattern]) => pattern.test(words))?.[1] ?? FAILURE,
    confidence: 'LOW',
    issues: [`All extraction attempts failed: ${message}`],
  }
}
