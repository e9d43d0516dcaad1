import { createLogger } from '../config/logger'
import { encodeBase64 } from '../utils/base64'
import { NetworkError, ValidationError } from '../utils/errors'
import { isAnswerMissing } from '../utils/networkErrors'
import { withTimeout } from '../utils/withTimeout'
import { postToFunction } from './backend/functionCalls'
import { fetchWithSessionRetry } from './backend/functionSession'
import { isBackendConfigured } from './backendClient'

const logger = createLogger('WhisperRecorder')

const PLACEHOLDER = '[Voice note recorded - transcription unavailable in dev mode]'
const VOCABULARY = 'Security patrol observation log. Guard checkpoint scan, incident report, site inspection note.'
const FAILURE = 'Transcription failed. Please try again.'
/** The model has 30 seconds; the rest is for the way there over a weak line. */
const ANSWER_TIMEOUT_MS = 90_000

const TEXTS_BY_STATUS: Record<number, string> = {
  429: 'Too many requests. Please wait a moment.',
  401: 'Authentication failed. Please log out and log back in.',
}

/** Resolves to what was said, "" for silence; throws with a text for the officer, a `ValidationError` where it never will. */
export async function transcribeAudio(recording: Blob, type: string): Promise<string> {
  if (!isBackendConfigured()) return PLACEHOLDER
  const body = {
    audioBase64: encodeBase64(new Uint8Array(await recording.arrayBuffer())),
    mimeType: type.split(';')[0],
    language: 'en',
    prompt: VOCABULARY,
  }
  const request = fetchWithSessionRetry((accessToken) => postToFunction('whisper-transcribe', body, accessToken))
  const sending = request.catch((error) => {
    throw isAnswerMissing(error) ? new NetworkError() : error
  })
  const response = await withTimeout(sending, ANSWER_TIMEOUT_MS, FAILURE)
  if (!response.ok) {
    const text = await response.text().catch(() => '')
    logger.error('Transcription failed:', response.status, text)
    const reason = readErrorText(text)
    // No later try helps: the recording is too long, or the platform has no model.
    if (reason && [400, 413, 503].includes(response.status)) throw new ValidationError(reason, 'Dictation')
    throw new Error(TEXTS_BY_STATUS[response.status] ?? reason ?? FAILURE)
  }
  const { text }: { text?: string } = await response.json()
  if (!text) logger.warn('The recording holds no speech')
  return text?.trim() ?? ''
}

function readErrorText(answer: string): string | undefined {
  try {
    return (JSON.parse(answer) as { error?: string } | null)?.error
  } catch {
    return undefined
  }
}
