import { expect, it } from 'vitest'
import { parseDateTimeLocalValue, toDateTimeLocalValue } from './dateTimeInput'

it.each([
  ['2027-03-14T01:59', 'America/Los_Angeles', '2027-03-14T09:59Z'],
  ['2027-03-14T02:30, which no clock shows,', 'America/Los_Angeles', '2027-03-14T10:30Z'],
  ['2027-03-14T03:00', 'America/Los_Angeles', '2027-03-14T10:00Z'],
  ['2027-11-07T01:30', 'America/Los_Angeles', '2027-11-07T08:30Z'],
  ['2027-11-07T01:45', 'America/Los_Angeles', '2027-11-07T09:45Z', '2027-11-07T09:29Z'],
  ['2027-11-07T02:00', 'America/Los_Angeles', '2027-11-07T10:00Z'],
  ['2027-03-28T03:00', 'Europe/Berlin', '2027-03-28T01:00Z'],
])('%s in %s is %s', (text, timeZone, moment, corrected = '') => {
  const value = text.slice(0, 16)
  const time = parseDateTimeLocalValue(value, timeZone, Date.parse(corrected) || undefined)
  expect(time).toBe(Date.parse(moment))
  expect(toDateTimeLocalValue(time, timeZone)).toBe(text === value ? value : '2027-03-14T03:30')
})
