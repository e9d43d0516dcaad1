import { expect, it } from 'vitest'
import { MINUTE_MS } from '../config/constants'
import type { Site } from '../types/site'
import { buildPatrolAgentContext } from './patrolAgentContext'

const START = Date.UTC(2026, 0, 1)
const describe = (minute: number, site: Partial<Site>) =>
  buildPatrolAgentContext({ checkpoints: [], ...site } as unknown as Site, [], START, 'Ada', START + minute * MINUTE_MS)

it.each([
  [50, 60, 'active'],
  [51, 60, 'ending_soon'],
  [60, 60, 'overdue'],
  [900, undefined, 'active'],
])('after %i of %s minutes the shift is %s', (minute, expectedPatrolDurationMin, status) => {
  expect(describe(minute, { expectedPatrolDurationMin }).shift?.status).toBe(status)
})

it('names the checkpoint that is due next, and asks for no check-in where there are none', () => {
  const checkpoints = [
    { id: 'a', name: 'Roof', requiredCadenceMin: 60, lastScanned: START },
    { id: 'b', name: 'Gate', requiredCadenceMin: 30, lastScanned: START + 10 * MINUTE_MS },
    { id: 'c', name: 'Yard', lastScanned: START - MINUTE_MS },
  ]
  expect(describe(45, { checkpoints })).toMatchObject({
    checkpoints: {
      total: 3,
      completed: 2,
      overdue: 1,
      nextDueCheckpoint: { id: 'b', dueInMinutes: 0 },
      recentScans: [{ checkpointName: 'Gate' }, { checkpointName: 'Roof' }],
    },
    checkIn: { isOverdue: true },
  })
  expect(describe(45, {}).checkIn).toMatchObject({ lastCheckIn: null, nextCheckInDue: 0, isOverdue: false })
})
