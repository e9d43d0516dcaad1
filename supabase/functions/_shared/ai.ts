import { cutText } from '../../../src/utils/cutText.ts'
import { Refusal, readRetryAfter } from './answers.ts'
import { requireSetting } from './clients.ts'

interface ModelRequest {
  /** Who the model is and how it answers; never text that came from outside. */
  instructions: string
  /** The question with the data it is about. */
  prompt: string
  /** Pictures or audio, base64 without the "data:" head. */
  media?: { data: string; mimeType: string }[]
  history?: { role: 'user' | 'assistant'; content: string }[]
  /** Asks for JSON of this form (OpenAPI subset) instead of free text. */
  schema?: object
  timeoutMs?: number
}

interface ModelAnswer {
  candidates?: { content?: { parts?: { text?: string }[] } }[]
}

const DEFAULT_MODEL = 'gemini-3.5-flash-lite'
/** Every word costs. */
const MAX_PROMPT_LENGTH = 300_000

export function hasModel(): boolean {
  return Boolean(Deno.env.get('GEMINI_API_KEY'))
}

/** The model's text; without a key, or when it has nothing to say, the plain text that the function makes of its data. */
export async function writeText(request: ModelRequest, writePlainText: () => string): Promise<string> {
  return (hasModel() && (await askModel(request))) || writePlainText()
}

export async function askModel(request: ModelRequest): Promise<string> {
  try {
    return await requestText(request)
  } catch (error) {
    // The app knows the word "timeout" and tells the person to try again.
    if (error instanceof Error && error.name === 'TimeoutError')
      throw new Refusal(504, 'The assistant hit its timeout.')
    throw error
  }
}

async function requestText(request: ModelRequest): Promise<string> {
  const model = Deno.env.get('GEMINI_MODEL') || DEFAULT_MODEL
  const response = await fetch(`https://generativelanguage.googleapis.com/v1beta/models/${model}:generateContent`, {
    method: 'POST',
    headers: { 'content-type': 'application/json', 'x-goog-api-key': requireSetting('GEMINI_API_KEY') },
    body: JSON.stringify(buildRequest(request)),
    signal: AbortSignal.timeout(request.timeoutMs ?? 30_000),
  })
  if (response.status === 429) {
    throw new Refusal(429, 'The assistant is busy. Please try again shortly.', readRetryAfter(response))
  }
  if (!response.ok) throw new Error(`The model answered ${response.status}: ${await response.text()}`)
  const answer = (await response.json()) as ModelAnswer
  const text = (answer.candidates?.[0]?.content?.parts ?? []).map((part) => part.text ?? '').join('')
  return text.trim()
}

function buildRequest({ instructions, prompt, media = [], history = [], schema }: ModelRequest) {
  return {
    systemInstruction: { parts: [{ text: instructions }] },
    contents: [
      ...history.map(({ role, content }) => ({
        role: role === 'assistant' ? 'model' : 'user',
        parts: [{ text: content }],
      })),
      {
        role: 'user',
        parts: [...media.map((inlineData) => ({ inlineData })), { text: cutText(prompt, MAX_PROMPT_LENGTH) }],
      },
    ],
    ...(schema && { generationConfig: { responseMimeType: 'application/json', responseSchema: schema } }),
  }
}
