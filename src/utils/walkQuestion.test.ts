import { expect, it } from 'vitest'
import type { LogEntry } from '../types/log'
import { buildWalkQuestion } from './walkQuestion'

it('leaves out what is the officer’s own: clients read the summary', () => {
  const timestamp = Date.UTC(2026, 2, 2, 9)
  const entries: LogEntry[] = [
    { id: 'scan', timestamp, type: 'SCAN', content: 'Verified Checkpoint: Gate', audience: 'admin' },
    { id: 'warning', timestamp, type: 'SYSTEM', content: 'CRITICAL: Checkpoint Dock overdue', audience: 'officer' },
    { id: 'answer', timestamp, type: 'CHAT', content: 'AI: Your badge can be read on this photo.' },
    { id: 'note', timestamp, type: 'OBSERVATION', content: 'Door ajar', audience: 'officer' },
    { id: 'checkIn', timestamp, type: 'SYSTEM', content: 'Manual Location Check-In', audience: 'admin' },
  ]
  const events = buildWalkQuestion(entries).split('Events:\n')[1]?.split('\n')
  expect(events?.map((line) => line.slice(line.indexOf('[')))).toEqual([
    '[SCAN] Verified Checkpoint: Gate',
    '[OBSERVATION] Door ajar',
    '[SYSTEM] Manual Location Check-In',
  ])
})
