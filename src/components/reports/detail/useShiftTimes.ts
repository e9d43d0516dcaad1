import { useState } from 'react'
import { HOUR_MS } from '../../../config/constants'
import { readTime } from '../../../utils/clock'
import { parseDateTimeLocalValue, toDateTimeLocalValue } from '../../../utils/reports/dateTimeInput'

const MAX_SHIFT_HOURS = 24

/** Start and end of a shift in a form, on the clocks of the site's zone or else of this device. */
export function useShiftTimes(storedStart: number | undefined, storedEnd: number | undefined, timeZone?: string) {
  const start = useTimeEntry(storedStart, timeZone)
  const end = useTimeEntry(storedEnd, timeZone)
  return { start, end, isChanged: start.isChanged || end.isChanged, problem: findProblem(start.time, end.time) }
}

/** One of the two inputs. Untouched, it stands for the stored moment with its seconds. */
function useTimeEntry(stored: number | undefined, timeZone: string | undefined) {
  const [storedText] = useState(() => toDateTimeLocalValue(stored, timeZone))
  const [text, setText] = useState(storedText)
  const isChanged = text !== storedText
  return {
    text,
    change: (event: { target: { value: string } }) => setText(event.target.value),
    time: isChanged ? parseDateTimeLocalValue(text, timeZone, stored) : (stored ?? 0),
    isChanged,
  }
}

function findProblem(start: number, end: number): string | null {
  if (!start || !end) return 'Both start and end times are required'
  if (end <= start) return 'End time must be after start time'
  if (end > readTime()) return 'End time cannot be in the future'
  if (end - start > MAX_SHIFT_HOURS * HOUR_MS) return 'Shift duration cannot exceed 24 hours'
  return null
}
