import { expect, it } from 'vitest'
import { CLOCK, DAY, DAY_AND_TIME, formatDeskClock } from './timeOfDay'

it.each([0, 9, 12, 13, 23])("writes American times at %i o'clock as the browser would", (hour) => {
  const time = new Date(2026, 2, 9, hour, 5, 7).getTime()
  const write = (options: Intl.DateTimeFormatOptions) =>
    new Intl.DateTimeFormat('en-US', options).format(time).replace(/\s/g, ' ')
  expect(CLOCK.format(time)).toBe(write({ hour: '2-digit', minute: '2-digit' }))
  expect(DAY.format(time)).toBe(write({ weekday: 'short', month: 'short', day: 'numeric' }))
  expect(DAY_AND_TIME.format(time)).toBe(write({ month: 'short', day: 'numeric', hour: 'numeric', minute: '2-digit' }))
  expect(formatDeskClock(time)).toBe(write({ hour: 'numeric', minute: '2-digit' }))
  expect(formatDeskClock(time, true)).toBe(write({ hour: 'numeric', minute: '2-digit', second: '2-digit' }))
})
