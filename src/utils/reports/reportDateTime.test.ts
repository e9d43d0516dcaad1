import { expect, it, vi } from 'vitest'
import {
  formatReportDate,
  formatReportSpan,
  formatReportTime,
  formatTimeUnder,
  parseDateKey,
  toDateKey,
  toDateValue,
  toLocalDateKey,
} from './reportDateTime'

// A device west of UTC, where a day key and midnight UTC fall on different days.
vi.stubEnv('TZ', 'America/New_York')

it.each([
  ['2026-03-01', 'start', new Date(2026, 2, 1)],
  [' 2026-03-01 ', undefined, new Date(2026, 2, 1, 12)],
  ['2026-03-01', 'end', new Date(2026, 2, 1, 23, 59, 59, 999)],
  ['2026-02-30', 'start', new Date(2026, 2, 2)],
  ['2026-03-01T08:00:00Z', 'end', new Date(Date.UTC(2026, 2, 1, 8))],
] as const)('reads "%s" at its %s', (text, anchor, date) => {
  expect(parseDateKey(text, anchor)).toEqual(date)
})

it('tells the local day of a moment, and leaves bare days alone', () => {
  const lateEvening = new Date('2026-03-02T03:00:00Z')
  expect(toLocalDateKey(lateEvening)).toBe('2026-03-01')
  expect(toDateKey(lateEvening)).toBe('2026-03-01')
  expect(toDateKey(new Date('2026-03-02T00:00:00.000Z'))).toBe('2026-03-02')
  expect(toDateKey(new Date('2026-03-02T00:00:00.001Z'))).toBe('2026-03-01')
  expect(toLocalDateKey('2026-03-02')).toBe('2026-03-01')
})

it('formats in the zone of the site', () => {
  const options = { hourCycle: 'h23' } as const
  const moment = Date.UTC(2026, 2, 1, 8, 5)
  expect(formatReportTime(moment, options)).toContain('03:05')
  expect(formatReportTime(moment, options, 'Europe/Berlin')).toContain('09:05')
  expect(formatReportTime(moment, options, 'Nowhere/Unknown')).toContain('03:05')
  expect(formatReportDate('2026-03-01', { day: '2-digit' }, 'Asia/Tokyo')).toContain('02')
  expect(formatReportDate('2026-03-01')).toBe(toDateValue('2026-03-01').toLocaleDateString())
})

it('names the clock in the hour that is there twice', () => {
  const span = (start: string, end: string) =>
    formatReportSpan(Date.parse(start), Date.parse(end), 'America/Los_Angeles').replace(/\s/g, ' ')
  expect(span('2027-11-07T08:30Z', '2027-11-07T09:30Z')).toBe('Nov 7, 1:30 AM PDT – 1:30 AM PST')
  expect(span('2027-11-07T05:00Z', '2027-11-07T08:45Z')).toBe('Nov 6, 10:00 PM – Nov 7, 1:45 AM PDT')
  expect(span('2027-11-07T05:00Z', '2027-11-07T14:00Z')).toBe('Nov 6, 10:00 PM PDT – Nov 7, 6:00 AM PST')
  expect(span('2027-03-14T09:30Z', '2027-03-14T10:30Z')).toBe('Mar 14, 1:30 AM PST – 3:30 AM PDT')
})

it.each([
  ['Dec 28', '2026-12-29T07:59Z', '11:59 PM'],
  ['Dec 28', '2026-12-29T11:01Z', 'Dec 29, 3:01 AM'],
  ['Dec 29', '2026-12-29T11:01Z', '3:01 AM'],
  [undefined, '2026-12-29T11:01Z', '3:01 AM'],
])('under "%s", the moment %s is told as "%s" at the site', (day, moment, text) => {
  expect(formatTimeUnder(day, moment, 'America/Los_Angeles').replace(/\s/g, ' ')).toBe(text)
})
