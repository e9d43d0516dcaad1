import { expect, it } from 'vitest'
import type { LogEntry } from '../types/log'
import { describeWalk } from './patrolWalk'

it('is not without events where the officer has checked in', () => {
  const timestamp = Date.UTC(2026, 2, 2, 9)
  const content = 'Manual Location Check-In\nNotes: Gate 3 is open, its lock is broken'
  const checkIn: LogEntry = { id: 'checkIn', timestamp, type: 'SYSTEM', content, metadata: { isManualCheckIn: true } }
  expect(describeWalk([checkIn])).toBe('Patrol completed. 1 event logged during this route.')
})
