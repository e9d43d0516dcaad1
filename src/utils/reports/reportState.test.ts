import { expect, it } from 'vitest'
import { correctPeriod, describeCorrection, describeLateEntries } from './reportState'

const at = (time: string) => Date.parse(`2026-12-${time}-08:00`)
const report = { shiftStartTime: at('23T22:00'), shiftEndTime: at('24T04:00'), correctedAt: at('24T23:30') }

it.each([
  ['24T06:00', 'Corrected Dec 24, 2026; before: 10 PM to 6 AM'],
  ['25T10:03', 'Corrected Dec 24, 2026; before: Dec 25, 10 AM to 10:03 AM', '25T10:00'],
  ['24T06:05', 'Corrected Dec 24, 2026; before: 10 PM to 6:05 AM'],
  ['25T14:00', 'Corrected Dec 24, 2026; before: 10 PM to Dec 25, 2 PM'],
  ['24T04:00', 'Corrected Dec 24, 2026'],
  ['24T04:00:31', 'Corrected Dec 24, 2026'],
])('tells what a shift that ended on %s was before', (end, text, start = '23T22:00') => {
  const original = { originalShiftStartTime: at(start), originalShiftEndTime: at(end) }
  const zone = 'America/Los_Angeles'
  expect(describeCorrection({ ...report, ...original }, zone)?.replace(/\s/g, ' ')).toBe(text)
  expect(describeCorrection({ ...report, ...original, correctedAt: undefined }, zone)).toBeNull()
})

it('tells the stored hours also where the text was written before the end, or a correction', () => {
  const text = '## Summary\n**Shift Period:** Dec 23, 10:00 PM — Dec 24, 6:00 AM (8 h 00 min)\nQuiet.'
  const corrected = correctPeriod(text, report, 'America/Los_Angeles').replace(/[\u202f\u00a0]/g, ' ')
  expect(corrected).toBe('## Summary\n**Shift Period:** Dec 23, 10:00 PM – Dec 24, 4:00 AM (6h 0m)\nQuiet.')
  expect(correctPeriod(text, {})).toBe(text)
  for (const label of ['- **Shift Period:**', '**Shift Period**:', '* **Shift Period**:']) {
    expect(correctPeriod(`${label} 10 PM to 6 AM`, report, 'America/Los_Angeles')).toMatch(
      / Dec 23.*4:00.AM \(6h 0m\)$/,
    )
  }
  const spring = { shiftStartTime: Date.parse('2026-03-08T03:00Z'), shiftEndTime: Date.parse('2026-03-08T12:00Z') }
  expect(correctPeriod(text, spring, 'America/Los_Angeles')).toMatch(/7:00.PM PST – Mar 8, 5:00.AM PDT \(9h 0m\)/)
})

it('tells what came in after the report, and when', () => {
  const late = (time: string, received: string, content: string) => ({
    ...{ timestamp: at(time), receivedAt: at(received), content },
  })
  const scans = Array.from({ length: 7 }, (_, n) => late(`24T02:0${n}`, '27T14:05', `Gate ${n}`))
  const lines = describeLateEntries([late('24T01:00', '24T18:00', 'Smoke'), ...scans], 'America/Los_Angeles')
  expect(lines.map((line) => line.replace(/\s/g, ' '))).toEqual([
    'Came in Dec 24, 2026, 6:00 PM: Smoke (1:00 AM)',
    'Came in Dec 27, 2026, 2:05 PM: Gate 0 (2:00 AM); Gate 1 (2:01 AM); Gate 2 (2:02 AM); Gate 3 (2:03 AM); Gate 4 (2:04 AM); and 2 more',
  ])
})
