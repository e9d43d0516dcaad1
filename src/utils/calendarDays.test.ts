import { afterEach, expect, test, vi } from 'vitest'
import { listDatesBefore } from './calendarDays'

afterEach(() => void vi.unstubAllEnvs())

test('a period has each date once, although the clocks have changed in it', () => {
  vi.stubEnv('TZ', 'America/Los_Angeles')
  expect(listDatesBefore(new Date('2028-03-14T16:31:00-07:00'), 3)).toEqual(['2028-03-11', '2028-03-12', '2028-03-13'])
})
