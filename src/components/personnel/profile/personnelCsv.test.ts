import { expect, it } from 'vitest'
import type { TimeLog, User } from '../../../types/user'
import { buildPersonnelCsv } from './personnelCsv'

const NOW = new Date(2026, 2, 5, 9)

it('quotes every field, keeps formulas from running, and tells hours and the last day as they are', () => {
  const startTime = new Date(2026, 2, 4, 22).getTime()
  const log: TimeLog = {
    id: 'l1',
    date: startTime,
    startTime,
    endTime: startTime + 8.5 * 3_600_000,
    status: 'APPROVED',
  }
  const user: User = {
    id: 'u1',
    name: '=Ana "Ace"  Ruiz',
    role: 'GUARD',
    phone: '+1 555',
    guardCard: {
      number: 'G1',
      type: 'ARMED',
      expiration: Date.UTC(2027, 0, 1),
      frontImage: '',
      backImage: '',
    },
    timeLogs: [
      log,
      { ...log, id: 'l2', endTime: 0, timeZone: 'America/Los_Angeles' },
      { ...log, id: 'l3', status: 'PENDING', approvedMs: 7 * 3_600_000 },
    ],
  }
  const lines = buildPersonnelCsv(user, NOW).split('\n')
  expect(lines).toHaveLength(18)
  expect(lines).toEqual(
    expect.arrayContaining([
      `"Name","'=Ana ""Ace""  Ruiz"`,
      `"Phone","'+1 555"`,
      '"Email","N/A"',
      `"Card Expiration","${new Date(2027, 0, 1).toLocaleDateString()}"`,
      expect.stringMatching(/^"l1",.*"8\.50","APPROVED","8\.50","",""$/),
      expect.stringMatching(/^"l2",.*"N\/A","America\/Los Angeles","N\/A","APPROVED","N\/A","",""$/),
      expect.stringMatching(/^"l3",.*"8\.50","PENDING","7\.00","",""$/),
    ]),
  )
})

it('says so where there are neither licence nor hours', () => {
  const lines = buildPersonnelCsv({ id: 'u1', name: 'Ana', role: 'ADMIN' }, NOW).split('\n')
  expect(lines).toContain('"Card Expiration","N/A"')
  expect(lines.at(-1)).toBe('"No logs found"')
})

it('tells where the hours were worked, and which ends nobody has recorded', () => {
  const startTime = new Date(2026, 2, 4, 22).getTime()
  const log: TimeLog = { id: 'l1', date: startTime, startTime, endTime: startTime + 3_600_000, status: 'PENDING' }
  const timeLogs = [{ ...log, metadata: { siteName: 'Mill', autoEnded: true } }]
  const line = buildPersonnelCsv({ id: 'u1', name: 'Ana', role: 'GUARD', timeLogs }, NOW).split('\n').at(-1)
  expect(line).toMatch(/"Mill","Ended by itself when the phone was last heard"$/)
})
