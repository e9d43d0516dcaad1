import { useState } from 'react'
import { readTime } from '../../../utils/clock'
import { parseDateTimeLocalValue, toDateTimeLocalValue } from '../../../utils/reports/dateTimeInput'

/** When a watch ended that its officer forgot to end: by the last sign of it, until the officer says otherwise. */
export function useForgottenEnd(shiftStartTime: number, lastSign: number | null) {
  const [text, setText] = useState<string | null>(null)
  if (lastSign === null) return null
  const stated = text === null ? lastSign : parseDateTimeLocalValue(text)
  const isPossible = stated > shiftStartTime && stated <= readTime()
  return {
    time: isPossible ? stated : lastSign,
    lastSign,
    text: text ?? toDateTimeLocalValue(lastSign),
    setText,
    problem: isPossible ? null : 'Enter a time between the start of your watch and now.',
  }
}
