import { expect, it } from 'vitest'
import type { LogEntry } from '../types/log'
import { addUnknown, mergeTimeline } from './timeline'

const MINUTE = 60_000
const START = 1_000 * MINUTE

const entry = (id: string, minute: number, given: Partial<LogEntry> = {}): LogEntry => ({
  ...{ id, timestamp: START + minute * MINUTE, type: 'SCAN', content: id },
  ...given,
})
const line = (id: string, minute: number, content: string, seq = 1) =>
  entry(id, minute, { type: 'CHAT', content, metadata: { seq } })
const chat = (id: string, minute: number, content: string) => entry(id, minute, { type: 'CHAT', content })
const ids = (entries: LogEntry[]) => entries.map(({ id }) => id)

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
