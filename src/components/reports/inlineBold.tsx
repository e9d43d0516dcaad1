import type { ReactNode } from 'react'
import { splitBoldRuns } from '../../utils/reports/reportParser'

/** A line of report text with its emphasised runs. */
export function renderInlineBold(line: string): ReactNode {
  return splitBoldRuns(line).map(({ text, isBold }, i) =>
    // biome-ignore lint/suspicious/noArrayIndexKey: a run has nothing else that tells it apart, and never moves.
    isBold ? <strong key={i}>{text}</strong> : text,
  )
}
