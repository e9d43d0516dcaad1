import { expect, it } from 'vitest'
import { describeCorrection } from './reportState'

const at = (time: string) => Date.parse(`2026-12-${time}-08:00`)
const report = { shiftStartTime: at('23T22:00'), shiftEndTime: at('24T04:00'), correctedAt: at('24T23:30') }

it.each([
  ['24T06:00', 'Corrected Dec 24, 2026; before: 10 PM to 6 AM'],
  ['24T06:05', 'Corrected Dec 24, 2026; before: 10 PM to 6:05 AM'],
  ['25T14:00', 'Corrected Dec 24, 2026; before: 10 PM to Dec 25, 2 PM'],
  ['24T04:00', 'Corrected Dec 24, 2026'],
])('tells what a shift that ended on %s was before', (end, text) => {
  const original = { originalShiftStartTime: report.shiftStartTime, originalShiftEndTime: at(end) }
  const zone = 'America/Los_Angeles'
  expect(describeCorrection({ ...report, ...original }, zone)?.replace(/\s/g, ' ')).toBe(text)
  expect(describeCorrection({ ...report, ...original, correctedAt: undefined }, zone)).toBeNull()
})
