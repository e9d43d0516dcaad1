import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { createLogger } from '../../../config/logger'
import { useDebounced } from '../../../controllers/useDebounced'
import { wait } from '../../../utils/wait'
import { withTimeout } from '../../../utils/withTimeout'

const logger = createLogger('EndShiftSheet')

const ATTEMPTS = 3
const RETRY_DELAY_MS = 2000
const SETTLING_MS = 1000
/** Whoever has confirmed the end wants to go home. */
const PATIENCE_MS = 20_000

interface ShiftReportSource {
  /** What the text tells: it is written anew when this has changed. */
  contents: string
  isReady: boolean
  generate: () => Promise<string>
  buildFallback: () => string
}

/** Begins to write the report as soon as its contents are known; whoever needs the text waits for the same one. */
export function useShiftReportText({ contents, isReady, generate, buildFallback }: ShiftReportSource) {
  const [written, setWritten] = useState<{ contents: string; text: string } | null>(null)
  const writing = useRef<{ contents: string; text: Promise<string> } | null>(null)

  /** Never rejects. */
  function getText(): Promise<string> {
    if (writing.current?.contents === contents) return writing.current.text
    const text = generateWithRetry(generate).catch((error) => {
      logger.warn('Report generation fell back to local report generation', error)
      return buildFallback()
    })
    writing.current = { contents, text }
    return text
  }

  /** The text, or the plain one where the assistant stays silent. */
  function getTextSoon(): Promise<string> {
    return withTimeout(getText(), PATIENCE_MS).catch(() => buildFallback())
  }

  // Not with each key that an officer presses.
  const settled = useDebounced(contents, SETTLING_MS)
  const begin = useEffectEvent(async () => setWritten({ contents, text: await getText() }))
  // biome-ignore lint/correctness/useExhaustiveDependencies: other contents need another text.
  useEffect(() => {
    if (isReady) void begin()
  }, [isReady, settled])

  return { text: written?.contents === contents ? written.text : null, getTextSoon }
}

async function generateWithRetry(generate: () => Promise<string>): Promise<string> {
  for (let attempt = 1; ; attempt++) {
    try {
      const text = (await generate()).trim()
      if (text) return text
      throw new Error('AI shift report generation failed')
    } catch (error) {
      if (attempt === ATTEMPTS) throw error
      logger.warn(`Report generation attempt ${attempt} fell back to retry`, error)
      await wait(RETRY_DELAY_MS)
    }
  }
}
