import { beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { backend, signIn, trackRequests } from '../testing/backend'
import type { LogEntryType } from '../types/log'
import { buildGuardConversationId } from './shiftService'
import { fetchGuardLogs } from './timelineService'

const MINUTE = 60_000
const start = Date.now() - 120 * MINUTE
let officerId: string

beforeAll(async () => {
  officerId = (await signIn('officer')).id
})

beforeEach(async () => {
  await backend.sql('delete from log_entries')
  await backend.sql('delete from guard_chat_history')
})

const addEntries = (type: LogEntryType, contents: string[], minute = 10, metadata: object | null = null) =>
  backend.sql(
    `insert into log_entries (user_id, type, content, audience, metadata, timestamp)
     select $1, $2, content, 'both', $3, $4::timestamptz + position * interval '1 second'
     from unnest($5::text[]) with ordinality as given (content, position)`,
    [officerId, type, metadata && JSON.stringify(metadata), new Date(start + minute * MINUTE).toISOString(), contents],
  )
const addChat = (content: string, minute: number) =>
  backend.sql(
    `insert into guard_chat_history (user_id, conversation_id, role, content, created_at)
     values ($1, $2, 'assistant', $3, $4)`,
    [officerId, buildGuardConversationId(officerId, start), content, new Date(start + minute * MINUTE).toISOString()],
  )
const number = (count: number, name: string) => Array.from({ length: count }, (_, index) => `${name} ${index + 1}`)
const readContents = async (...rest: [limit?: number, start?: number, wide?: boolean]) =>
  (await fetchGuardLogs(officerId, ...rest)).map((entry) => entry.content)

it('shows a chat line once that stands in both tables', async () => {
  await addEntries('CHAT', ['Ada: Where is the key?', 'AI: In the safe.'])
  await addChat('Where is the key?', 10)
  await addChat('In the safe.', 11)
  await addChat('In the safe.', 13)
  const requests = await trackRequests(async () => {
    expect(await readContents(50, start)).toEqual(['Ada: Where is the key?', 'AI: In the safe.', 'In the safe.'])
  })
  expect(requests.sort()).toEqual(['GET /rest/v1/guard_chat_history', 'GET /rest/v1/log_entries'])
})

it('drops chatter before anything that counts', async () => {
  await addEntries('SCAN', number(3, 'scan'))
  await addEntries('SYSTEM', ['walk ended'], 11, { action: 'PATROL_WALK_END' })
  await addEntries('SYSTEM', ['noted'], 12, { action: 'NOTE' })
  for (const [index, line] of number(9, 'line').entries()) await addChat(line, 20 + index * 2)
  expect(await readContents(6, start)).toEqual(['scan 1', 'scan 2', 'scan 3', 'walk ended', 'line 8', 'line 9'])
})

it('begins five minutes before the shift, or thirty', async () => {
  for (const minute of [-31, -29, -6, -4]) await addEntries('SCAN', [`${minute}`], minute - 1 / 60)
  expect(await readContents(20, start)).toEqual(['-4'])
  expect(await readContents(20, start, true)).toEqual(['-29', '-6', '-4'])
})

it('holds from 1 to 250 entries', async () => {
  await addEntries('SCAN', number(260, 'scan'))
  expect(await readContents(500)).toHaveLength(250)
  expect(await readContents(0)).toEqual(['scan 260'])
})

it('reads the entries kept on the device without a backend', async () => {
  const entries = [3, 1, 2, 200].map((minute) => ({ id: `${minute}`, timestamp: start + minute * MINUTE }))
  localStorage.setItem('tq_mock_guard_logs_u', JSON.stringify(entries))
  vi.stubEnv('VITE_BACKEND_URL', '')
  vi.resetModules()
  const offline = await import('./timelineService')
  const timeline = await offline.fetchGuardLogs('u', 2, start, false, undefined, start + 60 * MINUTE)
  expect(timeline.map((entry) => entry.id)).toEqual(['2', '3'])
})
