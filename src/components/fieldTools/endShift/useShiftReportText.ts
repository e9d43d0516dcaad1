import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { createLogger } from '../../../config/logger'
import { wait } from '../../../utils/wait'

const logger = createLogger('EndShiftSheet')

const ATTEMPTS = 3
const RETRY_DELAY_MS = 2000

/** Begins to write the report when the sheet opens; whoever needs the text waits for the same one. */
export function useShiftReportText(generate: () => Promise<string>, buildFallback: () => string) {
  const [text, setText] = useState<string | null>(null)
  const writing = useRef<Promise<string> | null>(null)

  /** Never rejects. */
  function getText(): Promise<string> {
    writing.current ??= generateWithRetry(generate).catch((error) => {
      logger.warn('Report generation fell back to local report generation', error)
      return buildFallback()
    })
    return writing.current
  }

  const begin = useEffectEvent(getText)
  useEffect(() => {
    void begin().then(setText)
  }, [])

  return { text, getText }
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
