import { expect, test } from 'vitest'
import type { LogEntry } from '../types/log'
import { buildShiftSummaryLine } from './shiftSummaryLine'

const log = (type: LogEntry['type'], timestamp: number, content: string): LogEntry => ({
  id: `${type}-${timestamp}`,
  timestamp,
  type,
  content,
})
const FIRE = log('INCIDENT', 20, '[FIRE] Smoke in stairwell')
const COUNTED = '2 incidents reported this shift. Latest: FIRE incident: Smoke in stairwell. 1 observation also logged.'
const EVENTS = [log('INCIDENT', 10, 'Door'), FIRE, log('OBSERVATION', 15, 'Rain')]

test.each([
  ['nothing yet', [], false, 'Monitoring shift. No major incidents reported.'],
  ['a walk', [], true, 'Patrol is active for 03:05. No incidents reported.'],
  ['incidents', EVENTS, false, COUNTED],
  ['an analysis as new as the last event', [...EVENTS, log('ANALYSIS', 20, 'AI:  Fire is\nout')], false, 'Fire is out'],
  ['an analysis from before it', [...EVENTS, log('ANALYSIS', 19, 'All quiet here')], false, COUNTED],
  ['an analysis that says nothing', [...EVENTS, log('ANALYSIS', 30, 'AI: Standing by.')], false, COUNTED],
  [
    'an observation',
    [log('OBSERVATION', 1, 'Gate open.')],
    true,
    '1 observation logged this shift. Latest: Gate open.',
  ],
])('sums up %s', (_, logs, isWalking, line) => {
  expect(buildShiftSummaryLine(logs, isWalking, '03:05')).toBe(line)
})
