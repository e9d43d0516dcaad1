import { expect, it } from 'vitest'
import type { LogEntry } from '../types/log'
import { addUnknown, mergeTimeline, trimToPatrolStart } from './timeline'

const MINUTE = 60_000
const START = 1_000 * MINUTE

const entry = (id: string, minute: number, given: Partial<LogEntry> = {}): LogEntry => ({
  ...{ id, timestamp: START + minute * MINUTE, type: 'SCAN', content: id },
  ...given,
})
const patrolStart = (id: string, minute: number) =>
  entry(id, minute, { type: 'SYSTEM', metadata: { action: 'PATROL_START' } })
const line = (id: string, minute: number, content: string, seq = 1) =>
  entry(id, minute, { type: 'CHAT', content, metadata: { seq } })
const chat = (id: string, minute: number, content: string) => entry(id, minute, { type: 'CHAT', content })
const ids = (entries: LogEntry[]) => entries.map(({ id }) => id)

it.each<[string, LogEntry[], number, string[]]>([
  ['from its start entry', [entry('before', -3), patrolStart('start', 0), entry('scan', 5)], 5, ['start', 'scan']],
  ['from the margin without one', [entry('old', -6), entry('scan', -4)], 5, ['scan']],
  [
    'without the patrol before it',
    [patrolStart('earlier', -90), entry('theirs', -60), patrolStart('start', 0.1), entry('scan', 5)],
    120,
    ['start', 'scan'],
  ],
  [
    'from a start entry that says so in words',
    [entry('x', -1), entry('Patrol Started at Dock', 0)],
    5,
    ['Patrol Started at Dock'],
  ],
])('shows a patrol %s', (_, entries, marginMinutes, expected) => {
  expect(ids(trimToPatrolStart(entries, START, marginMinutes * MINUTE))).toEqual(expected)
})

it('tells each line of the chat once, whichever source knew it first', () => {
  const told = chat('told', 1, 'AI: In the safe.')
  expect(ids(mergeTimeline([told], [line('row', 1.5, 'In the safe.')]))).toEqual(['told'])
  expect(ids(mergeTimeline([line('row', 1, 'In the safe.')], [told]))).toEqual(['told'])
  expect(ids(mergeTimeline([told], [line('later', 3, 'In the safe.')]))).toEqual(['told', 'later'])
})

it('keeps the pictures of this device beside what the backend says of them', () => {
  const taken = entry('photo', 1, { metadata: { image: 'data:', isUploadPending: true } })
  const stored = entry('photo', 1, { metadata: { storagePath: 'a.jpg' } })
  expect(mergeTimeline([taken], [stored])[0]?.metadata).toEqual({ image: 'data:', storagePath: 'a.jpg' })
})

it('comes to rest when nothing is new', () => {
  const logs = [entry('a', 1)]
  expect(addUnknown(logs, [entry('a', 2)])).toBe(logs)
  expect(ids(addUnknown(logs, [entry('b', 0)]))).toEqual(['b', 'a'])
})
