/*
 * Checks that the offline queue loses nothing it was given and brings nothing back that was
 * finished. Most tests act on one opened page, end it with `kill` and open another, so what the
 * second page shows can only come from IndexedDB or the copy in local storage. Others seed local
 * storage before a page opens, or make one of the two stores fail. Through the public methods they
 * also check status counts, storage warnings, the pause after a vain sync and the way of dead
 * letters back into the queue.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { kill, openPage } from '../testing/offlinePage'
import type { QueuedAction } from '../types/offline'
import { writeObfuscatedItem } from '../utils/obfuscatedStorage'
import type { OfflineService } from './offlineService'

const QUEUE_KEY = 'tq_offline_queue'
const DEAD_LETTER_KEY = 'tq_offline_dead_letter'
/**
 * Has to be a well-formed UUID: `listUnsent` counts work under any other id for whoever is signed
 * in, which would blur the counts per person.
 */
const USER = 'c0000000-0000-4000-8000-000000000001'

// Brings back the real `indexedDB` and the spied prototypes, or a store broken for one test would
// stay broken for the next.
afterEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

const readCopy = (key = QUEUE_KEY): QueuedAction[] => JSON.parse(localStorage.getItem(key) ?? '[]')
const addChat = (page: OfflineService, text = 'Hello') => page.enqueueChat(USER, null, text, null)
const times = (count: number, run: () => unknown) => Array.from({ length: count }, run)
/**
 * Only the given number of openings throw; the spy then falls through to the real `open`. With 1,
 * the first opening fails and a second one succeeds.
 */
const failToOpen = (failures: number) => {
  const opening = vi.spyOn(indexedDB, 'open')
  times(failures, () =>
    opening.mockImplementationOnce(() => {
      throw new Error('Connection to Indexed Database server lost')
    }),
  )
}

describe('a queued action', () => {
  it.each([0, 1])(
    'survives a phone that ends the app before local storage is written, and %d failed openings after that',
    async (failures) => {
      const page = await openPage()
      const id = addChat(page)
      expect(await page.whenSaved()).toBe(true)
      kill(page)
      // The empty copy proves that the action found below was read from IndexedDB.
      expect(readCopy()).toEqual([])
      failToOpen(failures)
      expect((await openPage()).getAction(id)?.payload).toMatchObject({ content: 'Hello' })
    },
  )

  it.each([0, 1])(
    'survives a closing page that only reaches local storage, and %d failed openings after that',
    async (failures) => {
      const page = await openPage()
      // Without transactions nothing reaches IndexedDB, which leaves the write on `pagehide` as
      // the only one that can keep the chat.
      vi.spyOn(IDBDatabase.prototype, 'transaction').mockImplementation(() => {
        throw new Error('The page is closing')
      })
      addChat(page)
      window.dispatchEvent(new Event('pagehide'))
      kill(page)
      // Must precede `failToOpen`, whose own spy it would undo, and the next page needs working
      // transactions.
      vi.restoreAllMocks()
      failToOpen(failures)
      const next = await openPage()
      await next.syncAll()
      expect(next.getStatus()).toMatchObject({ queueSize: 1, pendingChats: 1 })
      expect(readCopy()).toHaveLength(1)
    },
  )

  it('does not come back from an old copy once it is done', async () => {
    const page = await openPage()
    const id = addChat(page)
    page.flushQueue()
    const oldCopy = localStorage.getItem(QUEUE_KEY) ?? ''
    page.removeAction(id)
    // The removal has to be on disk before the page ends; otherwise the old copy put back below
    // would be the only record left.
    await page.whenSaved()
    kill(page)
    localStorage.setItem(QUEUE_KEY, oldCopy)
    expect((await openPage()).hasPending()).toBe(false)
  })

  it('is known to every tab, until one of them removes it', async () => {
    const [first, second] = [await openPage(), await openPage()]
    const id = addChat(first)
    await vi.waitFor(() => expect(second.getAction(id)).toBeDefined())
    second.removeAction(id)
    await vi.waitFor(() => expect(first.getAction(id)).toBeUndefined())
  })

  it('is kept beyond the 500 that local storage copies', async () => {
    const page = await openPage()
    const ids = times(500, () => addChat(page))
    const scan = page.enqueueScan(USER, 'cp', null, 'Gate', null)
    page.flushQueue()
    // Of 501 actions the copy takes 500: the scan comes first although it was queued last, and the
    // newest chat is left out. The full 501 come back from IndexedDB.
    expect(readCopy().map(({ id }) => id)).toEqual([scan, ...ids.slice(0, 499)])
    await page.whenSaved()
    kill(page)
    expect((await openPage()).getStatus()).toMatchObject({ queueSize: 501, storageWarning: null })
  })

  it('replaces an older status and tells the subscribers, whatever one of them does', async () => {
    const page = await openPage()
    const sizes: number[] = []
    page.onStatusChange(() => {
      throw new Error('A broken screen')
    })
    const unsubscribe = page.onStatusChange(({ queueSize }) => sizes.push(queueSize))
    const first = page.enqueueStatusUpdate(USER, null, 50)
    const second = page.enqueueStatusUpdate(USER, null, 49)
    unsubscribe()
    addChat(page)
    expect([page.getAction(first), page.getAction(second)?.payload]).toMatchObject([undefined, { batteryLevel: 49 }])
    // Dropping the older status is not announced by itself, so no 0 appears between the two. The
    // chat would have added a 2 had the subscription still been open.
    expect(sizes).toEqual([1, 1])
  })
})

describe('a device without the offline store', () => {
  beforeEach(() => vi.stubGlobal('indexedDB', undefined))

  it('sets an unreadable queue aside and starts afresh', async () => {
    localStorage.setItem(QUEUE_KEY, '[{"id":')
    expect((await openPage()).hasPending()).toBe(false)
    expect(localStorage.getItem(`${QUEUE_KEY}_backup`)).toBe('[{"id":')
  })

  // The unsaved number is the whole queue less what the copy holds: 200 + 100 + 100 - 125 = 275 in
  // the first row. When the second write is refused too, nothing is copied and all 450 count.
  it.each([
    { refused: 1, high: 200, normal: 100, low: 100, copied: 125, unsaved: 275 },
    { refused: 1, high: 50, normal: 200, low: 200, copied: 125, unsaved: 325 },
    { refused: 2, high: 50, normal: 200, low: 200, copied: 0, unsaved: 450 },
  ])('says that $unsaved actions are in memory alone', async ({ refused, high, normal, low, copied, unsaved }) => {
    const page = await openPage()
    times(high, () => page.enqueueScan(USER, 'cp', null, 'Gate', null))
    times(normal, () => addChat(page))
    // Goes through `enqueue` because `enqueueLocationPing` can merge a ping into one that waits
    // already, and the total would fall short.
    times(low, () => page.enqueue({ type: 'LOCATION_PING', payload: { userId: USER, location: null } }))
    const setItem = vi.spyOn(localStorage, 'setItem')
    times(refused, () =>
      setItem.mockImplementationOnce(() => {
        throw new Error('QuotaExceededError')
      }),
    )
    page.flushQueue()
    expect(readCopy()).toHaveLength(copied)
    expect(page.getStatus()).toMatchObject({
      queueSize: high + normal + low,
      storageWarning: `Storage full — ${unsaved} queued items are not saved on this device. Connect to sync data now.`,
    })
  })
})

it('warns of a full local storage and makes room once each time it fills up', async () => {
  const page = await openPage()
  // Writes the cache entry anew each time, so a null in the result means that this very check
  // removed it.
  const fill = (ratio: number) => {
    localStorage.setItem('tq_user_logs:u', 'cache')
    localStorage.setItem('big', 'x'.repeat(ratio * 2_621_440))
    page.checkStorageQuota()
    return [page.getStatus().storageWarning, localStorage.getItem('tq_user_logs:u')]
  }
  const warning = (percent: number) => `Device storage ${percent}% full. Sync soon to avoid data loss.`
  // The order matters, as all steps share one page: 76% only warns, 81% also clears the cache, a
  // second 81% leaves it alone, and only after a fall to 70% does 81% clear it again.
  expect(fill(0.7)).toEqual([null, 'cache'])
  expect(fill(0.76)).toEqual([warning(76), 'cache'])
  expect(fill(0.81)).toEqual([warning(81), null])
  expect(fill(0.81)).toEqual([warning(81), 'cache'])
  expect(fill(0.7)).toEqual([null, 'cache'])
  expect(fill(0.81)).toEqual([warning(81), null])
})

it('counts all that waits of the person at the screen, whoever else shares the phone', async () => {
  const user = { id: USER, email: 'officer@demo.test', role: 'GUARD', organizationId: 'agency' }
  writeObfuscatedItem('tq_user', JSON.stringify(user))
  const refused = { id: 'a', type: 'INCIDENT', payload: { userId: USER }, timestamp: 1, isPassing: true }
  // Its error marks it as something that `listUnsent` leaves out, so only the first of the two
  // dead letters is counted.
  const arrived = { ...refused, id: 'b', lastError: 'Resource deleted: checkpoint b no longer exists' }
  localStorage.setItem(DEAD_LETTER_KEY, JSON.stringify([refused, arrived]))
  const page = await openPage()
  addChat(page)
  // A random UUID makes this somebody else's work, which the status skips.
  page.enqueueChat(crypto.randomUUID(), null, 'Of a colleague', null)
  expect(page.getStatus()).toMatchObject({ queueSize: 2, pendingChats: 1, pendingIncidents: 1 })
  // Counts by agency, not by person: both chats were queued while this user was stored and carry
  // that agency, while dead letters are not in the queue and do not count.
  expect([page.countWaiting('agency'), page.countWaiting('other')]).toEqual([2, 0])
})

it.each([
  ['MEDIUM', true],
  ['CRITICAL', false],
])('waits longer after each vain try, but with no call for help: %s', async (severity, isSlower) => {
  const page = await openPage()
  // Loaded once the page is open, for the spy must sit on the same prototype that this page's
  // schedule uses.
  const { SyncSchedule } = await import('./offline/offlineSchedule')
  const slowDown = vi.spyOn(SyncSchedule.prototype, 'slowDown')
  page.enqueueIncident(USER, null, 'Smoke', null, { severity })
  await page.syncAll()
  expect(slowDown.mock.calls.length > 0).toBe(isSlower)
})

describe('a dead letter', () => {
  // Appends to the copy in local storage, so it has to run before the page that shall find the
  // entry is opened.
  const store = (id: string, failedAt: number) => {
    const entry = {
      id,
      type: 'CHAT',
      payload: { userId: USER },
      timestamp: 1,
      retryCount: 3,
      failedAt,
      lastError: 'No',
    }
    localStorage.setItem(DEAD_LETTER_KEY, JSON.stringify([...readCopy(DEAD_LETTER_KEY), entry]))
  }

  it('goes back to the queue with all its attempts, or is gone for good', async () => {
    for (const id of ['a', 'b', 'c', 'd']) store(id, Date.now())
    const page = await openPage()
    // Array items are evaluated in order: the first call takes the entry out, so the second finds
    // none.
    expect([page.retryDeadLetterItem('a'), page.retryDeadLetterItem('a')]).toEqual([true, false])
    expect(page.getAction('a')).toMatchObject({ retryCount: 0, lastError: 'No' })
    expect([page.removeDeadLetterItem('b'), page.removeDeadLetterItem('b')]).toEqual([true, false])
    expect([page.retryAllDeadLetterItems(), page.retryAllDeadLetterItems()]).toEqual([2, 0])
    await page.whenSaved()
    kill(page)
    const next = await openPage()
    // Of the four, `a`, `c` and `d` are queued again and `b` is in neither place, also after a
    // restart.
    expect([next.getDeadLetterCount(), next.getStatus().queueSize]).toEqual([0, 3])
  })
})
