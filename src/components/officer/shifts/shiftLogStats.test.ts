import { expect, test } from 'vitest'
import type { TimeLog, TimeLogStatus } from '../../../types/user'
import { computeShiftLogStats, formatLength, selectShiftLogs } from './shiftLogStats'

const NOW = new Date(2026, 2, 2, 12).getTime()
const HOUR = 3_600_000

function makeLog(id: string, startTime: number, hours: number, status: TimeLogStatus = 'APPROVED', siteName?: string) {
  return {
    id,
    date: startTime,
    startTime,
    endTime: startTime + hours * HOUR,
    status,
    metadata: { siteName },
  } as TimeLog
}

test('a week is seven times 24 hours, a month the one on the calendar', () => {
  const logs = [
    makeLog('today', NOW - 4 * HOUR, 2.5),
    makeLog('last month, this week', NOW - 3 * 24 * HOUR, 8),
    makeLog('exactly a week ago', NOW - 7 * 24 * HOUR, 8),
  ]
  expect(computeShiftLogStats(logs, NOW)).toEqual({
    totalShifts: 3,
    weekShifts: 2,
    weekHours: '10.5',
    monthShifts: 1,
    monthHours: '2.5',
    avgHours: '6.2',
  })
  expect(computeShiftLogStats([], NOW)).toMatchObject({ weekHours: '0.0', avgHours: null })
})

test('of hours that nobody approves, the last three months count', () => {
  const logs = Array.from({ length: 52 }, (_, week) =>
    makeLog(`${week}`, NOW - (7 * week + 1) * 24 * HOUR, 8, 'PENDING'),
  )
  expect(computeShiftLogStats(logs, NOW)).toMatchObject({ totalShifts: 13, avgHours: '8.0' })
})

test('hours without an end take nothing from the others', () => {
  const open = { ...makeLog('open', NOW - 4 * HOUR, 0), endTime: 0 }
  expect(computeShiftLogStats([open, makeLog('a', NOW - 9 * HOUR, 3)], NOW)).toMatchObject({ weekHours: '3.0' })
  expect(formatLength(open)).toBe('No end')
})

test('the search reads dates and sites, and blanks find everything', () => {
  const logs = [makeLog('a', NOW - 48 * HOUR, 1, 'PENDING', 'Harbor'), makeLog('b', NOW, 0.75)]
  const find = (...given: Parameters<typeof selectShiftLogs> extends [unknown, ...infer Rest] ? Rest : never) =>
    selectShiftLogs(logs, ...given).map(({ id }) => id)
  expect(find('ALL', '  ')).toEqual(['b', 'a'])
  expect(find('ALL', 'mon, mar')).toEqual(['b'])
  expect(find('ALL', ' mon')).toEqual([])
  expect(find('PENDING', 'HARB')).toEqual(['a'])
  expect(logs.map(formatLength)).toEqual(['1h 0m', '45m'])
})
