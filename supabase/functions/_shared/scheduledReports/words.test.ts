import { expect, test } from 'vitest'
import { createClock } from './words.ts'

test('a night in which the clocks change names them, since its hours would not fit the times', () => {
  const clock = createClock(['America/Los_Angeles'])
  const tell = (start: string, end: string) => clock.span(Date.parse(start), Date.parse(end), 'America/Los_Angeles')
  expect(tell('2026-11-01T05:00Z', '2026-11-01T13:00Z')).toBe('Sat, Oct 31, 10:00 PM PDT – Sun, Nov 1, 5:00 AM PST')
  expect(tell('2026-11-02T06:00Z', '2026-11-02T07:00Z')).toBe('Sun, Nov 1, 10:00 PM – 11:00 PM')
})
