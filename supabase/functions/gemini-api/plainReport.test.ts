import { expect, it } from 'vitest'
import { gatherShiftFacts } from '../../../src/utils/reports/shiftFacts.ts'
import { createAssistantClock } from '../_shared/assistant/clock.ts'
import { writePlainReport } from './plainReport.ts'

it('says which clock a time belongs to in the night in which an hour comes twice', () => {
  const [shiftStartTime, shiftEndTime] = ['2027-11-07T05:00Z', '2027-11-07T13:00Z'].map(Date.parse) as [number, number]
  const logs = ['2027-11-07T08:15Z', '2027-11-07T09:05Z'].map((time, n) => ({
    id: String(n),
    type: 'OBSERVATION',
    content: 'Gate lamp is out',
    timestamp: Date.parse(time),
  }))
  const text = writePlainReport({
    officer: 'Peter',
    site: null,
    clock: createAssistantClock('America/Los_Angeles'),
    logs,
    facts: gatherShiftFacts({ shiftStartTime, shiftEndTime, entries: logs, checkpoints: [], locationPingCount: 0 }),
  })
  expect(text).toContain('- Nov 7, 1:15 AM PDT: Gate lamp is out\n- Nov 7, 1:05 AM PST: Gate lamp is out')
})

it('calls no night quiet in which a colleague reported an incident', () => {
  const [shiftStartTime, shiftEndTime] = ['2027-11-08T17:00Z', '2027-11-08T19:00Z'].map(Date.parse) as [number, number]
  const known = { shiftStartTime, shiftEndTime, entries: [], checkpoints: [], locationPingCount: 0 }
  const text = writePlainReport({
    ...{ officer: 'Peter', site: null, clock: createAssistantClock('America/Los_Angeles'), logs: [] },
    facts: gatherShiftFacts({ ...known, colleagueIncidentCount: 1 }),
  })
  expect(text).not.toContain('without incidents')
  expect(text).toContain('Colleagues on the same watch reported 1 incident, told in their own reports.')
})

it.each([
  ['who walks rounds', [{ id: 'gate', name: 'Gate' }], 'Nothing was recorded after 9:00 AM'],
  ['behind a desk without rounds', [], 'The shift passed without incidents'],
])('reads a silence of hours of an officer %s', (_, checkpoints, told) => {
  const [shiftStartTime, shiftEndTime] = ['2027-11-08T17:00Z', '2027-11-09T01:00Z'].map(Date.parse) as [number, number]
  const text = writePlainReport({
    ...{ officer: 'Peter', site: null, clock: createAssistantClock('America/Los_Angeles'), logs: [] },
    facts: gatherShiftFacts({ shiftStartTime, shiftEndTime, entries: [], checkpoints, locationPingCount: 0 }),
  })
  expect(text).toContain(told)
})

it('knows that a colleague walked on while the officer had nothing to record', () => {
  const [shiftStartTime, shiftEndTime] = ['2027-11-08T23:00Z', '2027-11-09T07:00Z'].map(Date.parse) as [number, number]
  const write = (lastHour: number) => {
    const colleagueScans = Array.from({ length: lastHour }, (_, i) => ({
      ...{ timestamp: shiftStartTime + (i + 1) * 3_600_000, isShared: true },
    }))
    const checkpoints = [{ id: 'gate', name: 'Gate', colleagueScans }]
    return writePlainReport({
      ...{ officer: 'Peter', site: null, clock: createAssistantClock('America/Los_Angeles'), logs: [] },
      facts: gatherShiftFacts({ shiftStartTime, shiftEndTime, entries: [], checkpoints, locationPingCount: 0 }),
    })
  }
  expect(write(7)).toContain('Every checkpoint was scanned, 1 by a colleague alone. No incidents')
  expect(write(7)).not.toContain('Nothing was recorded after')
  expect(write(2)).toContain('Nothing was recorded after 5:00 PM')
})
