import { useState } from 'react'
import { HOUR_MS, MINUTE_MS } from '../../../config/constants'
import { readTime } from '../../../utils/clock'
import { parseDateTimeLocalValue, toDateTimeLocalValue } from '../../../utils/reports/dateTimeInput'

/** Longer than a night's watch and the wait for a relief that comes late. */
const LONG_WATCH_MS = 18 * HOUR_MS

/** When the watch ended: with the tap on "Confirm", or by the last sign of a forgotten one, until the officer says otherwise. */
export function useStatedEnd(shiftStartTime: number, lastSign: number | null) {
  const [text, setText] = useState<string | null>(null)
  // No proposal is a last sign in the first hour, which would hardly be paid, nor one that may be of this very watch: the officer
  // may still stand at a quiet gate, with the phone in a pocket since then, because the relief came late.
  const [openedAt] = useState(readTime)
  const isProposed =
    lastSign === null || (lastSign >= shiftStartTime + HOUR_MS && openedAt - shiftStartTime > LONG_WATCH_MS)
  const entered = text ?? (isProposed ? toDateTimeLocalValue(lastSign ?? readTime()) : '')
  const stated = text === null && isProposed ? lastSign : parseDateTimeLocalValue(entered, undefined, lastSign ?? 0)
  const isPossible = stated === null || (stated >= shiftStartTime + MINUTE_MS && stated <= readTime())
  return {
    /** Null: with the tap. */
    time: isPossible ? stated : lastSign,
    lastSign,
    text: entered,
    setText,
    problem: isPossible
      ? null
      : entered
        ? 'Enter a time between the start of your watch and now.'
        : 'Enter when your watch ended.',
  }
}
