import 'fake-indexeddb/auto'
import { expect, it, vi } from 'vitest'
import { STORAGE_KEYS } from '../config/storageKeys'
import { backend, interceptRequests, signIn } from '../testing/backend'
import { requireBackendClient } from './backendClient'
import { NOTE_WAITING_EVENT, noteStore, readUnwrittenNotes, watchUnwrittenNotes } from './unwrittenNotes'

it('writes down what was dictated on a watch that has ended meanwhile, once there is a line', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const { id: userId } = await signIn('officer')
  const [site] = await backend.sql('select id from sites limit 1')
  const [shift] = await backend.sql(
    `insert into shifts (user_id, site_id, status, start_time, end_time)
     values ($1, $2, 'COMPLETED', now() - interval '9 hours', now() - interval '1 hour') returning id`,
    [userId, site?.id],
  )
  const timestamp = Date.now() - 2 * 3_600_000
  const common = {
    userId,
    siteId: String(site?.id),
    recording: new Blob(['speech'], { type: 'audio/webm' }),
    timestamp,
  }
  const ended = { ...common, id: crypto.randomUUID(), shiftId: String(shift?.id) }
  const running = { ...common, id: crypto.randomUUID(), shiftId: crypto.randomUUID() }
  localStorage.setItem(STORAGE_KEYS.SHIFT_ID, running.shiftId)
  interceptRequests(() => 'cut')
  for (const note of [ended, running]) noteStore.put('queue', note)
  const page = new AbortController()
  watchUnwrittenNotes(page.signal)
  await vi.waitFor(() => expect(console.warn).toHaveBeenCalled(), 15_000)
  // Meanwhile the sign-in has run out, too.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const readSession = vi.spyOn(requireBackendClient().auth, 'getSession')
  readSession.mockResolvedValueOnce({ data: { session: null }, error: null })
  window.dispatchEvent(new Event(NOTE_WAITING_EVENT))
  await vi.waitFor(() => expect(readSession).toHaveBeenCalled())
  interceptRequests(null)
  await vi.advanceTimersByTimeAsync(10_000)
  vi.useRealTimers()

  const read = () =>
    backend.sql('select shift_id, type, audience, "timestamp" from log_entries where id = $1', [ended.id])
  await vi.waitFor(async () => expect(await read()).toHaveLength(1), 15_000)
  expect(await read()).toMatchObject([
    { shift_id: ended.shiftId, type: 'OBSERVATION', audience: 'officer', timestamp: new Date(timestamp).toISOString() },
  ])
  expect((await readUnwrittenNotes(userId)).map(({ id }) => id)).toEqual([running.id])
  page.abort()
})
