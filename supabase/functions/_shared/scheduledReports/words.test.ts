import { expect, test } from 'vitest'
import { composeCompliance } from './compliance.ts'
import type { ReportContext } from './content.ts'
import { createClock, describeMissedRounds } from './words.ts'

test('a night in which the clocks change names them, since its hours would not fit the times', () => {
  const clock = createClock(['America/Los_Angeles'])
  const tell = (start: string, end: string) => clock.span(Date.parse(start), Date.parse(end), 'America/Los_Angeles')
  expect(tell('2026-11-01T05:00Z', '2026-11-01T13:00Z')).toBe('Sat, Oct 31, 10:00 PM PDT – Sun, Nov 1, 5:00 AM PST')
  expect(tell('2026-11-02T06:00Z', '2026-11-02T07:00Z')).toBe('Sun, Nov 1, 10:00 PM – 11:00 PM')
})

test('a whole watch without a scan counts like a visit without one, but not where the scans may be on a dead phone', () => {
  const visit = { rounds: 'No checkpoint was scanned.', compliance: null, isUnfinished: false }
  const watch = { rounds: 'Not scanned: Roof.', compliance: 0, isUnfinished: false }
  const shifts = [visit, watch, { ...watch, compliance: 50 }, { ...watch, isUnfinished: true }]
  expect(describeMissedRounds(shifts)).toBe('In 2 shifts, no checkpoint was scanned.')
})

test('a chart without room for all sites says so', async () => {
  const [day, start, timeZone] = ['2026-03-02', Date.UTC(2026, 2, 2), 'UTC']
  const shifts = Array.from({ length: 25 }, (_, n) => ({
    ...{ day, start, end: start, timeZone, hours: 8, trust: null, siteKey: `${n}`, site: `Site ${n}` },
    compliance: 100 - 2 * n,
  }))
  const none = async () => []
  const source = { readShifts: async () => shifts, readCorrections: none, readIncidents: none, readOpenShifts: none }
  const context = { source: { ...source, readQuietSites: none }, period: { days: [day] } } as unknown as ReportContext
  const { chart } = await composeCompliance(context)
  expect(chart.bars).toHaveLength(12)
  expect(chart.title).toBe('Compliance by site, the 12 highest of 25')
})
