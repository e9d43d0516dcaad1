/*
 * Checks that a log entry or path point reaches the offline queue even when local storage refuses,
 * the page ends, the network is gone or the user signs out. Each test opens a page first and
 * imports the log service only afterwards, then looks at the page's queue or at local storage.
 * Waiting for whenSaved keeps a store write from running on into the next test.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { interceptRequests, signIn } from '../testing/backend'
import { openPage } from '../testing/offlinePage'
import type { LogEntry } from '../types/log'

const USER = 'c0000000-0000-4000-8000-000000000001'
const entry: LogEntry = {
  id: crypto.randomUUID(),
  timestamp: 1,
  type: 'ALERT',
  content: 'Alarm',
  metadata: { userId: USER },
}

afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

it('forwards an entry that the full list has no room for', async () => {
  const page = await openPage()
  const { queueLogOffline } = await import('./offlineLogService')
  const setItem = vi.spyOn(localStorage, 'setItem').mockImplementation(() => {
    throw new Error('QuotaExceededError')
  })
  // Nothing is awaited before the check below, so the queue must hold the entry by the time this
  // call returns.
  queueLogOffline(entry)
  setItem.mockRestore()
  expect(page.holdsEntry(entry.id)).toBe(true)
  await page.whenSaved()
})

it('keeps an entry whose page ends while it is being written', async () => {
  interceptRequests(() => 'cut')
  await openPage()
  const send = globalThis.fetch
  // A request that never settles keeps the write under way for as long as this page lasts.
  vi.stubGlobal('fetch', () => new Promise(() => {}))
  const { createLogEntry } = await import('./logService')
  const setItem = vi.spyOn(localStorage, 'setItem').mockImplementation(() => {
    throw new Error('QuotaExceededError')
  })
  // Not awaited, because the request behind it gets no answer. Local storage refuses only during
  // the synchronous part of the call: mockRestore runs before anything awaited can go on.
  void createLogEntry(USER, null, entry.type, entry.content, null, undefined, entry.id)
  setItem.mockRestore()
  const { forwardOfflineLogs: forwardInSamePage } = await import('./offlineLogService')
  // An entry still being written is not up for forwarding in its own page; the next page must
  // start without it and get it from its own forwarding.
  await forwardInSamePage()
  vi.stubGlobal('fetch', send)

  const page = await openPage()
  expect(page.holdsEntry(entry.id)).toBe(false)
  const { forwardOfflineLogs } = await import('./offlineLogService')
  await forwardOfflineLogs()
  expect(page.holdsEntry(entry.id)).toBe(true)
})

it('holds no entry any more that the queue has taken, and sent', async () => {
  const page = await openPage()
  const { holdLog, keepLog } = await import('./offlineLogService')
  const photo = { ...entry, id: crypto.randomUUID() }
  holdLog(photo)
  await keepLog(photo)
  // With the queue emptied, the entry could only come back in the next page from a copy still held
  // outside the queue.
  page.clearQueue()
  const nextPage = await openPage()
  const { forwardOfflineLogs } = await import('./offlineLogService')
  await forwardOfflineLogs()
  expect(nextPage.holdsEntry(photo.id)).toBe(false)
})

it('takes an entry at once where there is no network, also when the session has run out', async () => {
  const page = await openPage()
  const { id } = await signIn('officer')
  // Only the date jumps two hours ahead. Timers stay real, so the limit of 2000 ms on this test
  // catches a call that waits for the network.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 2 * 3_600_000 })
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)
  interceptRequests(() => 'cut')
  const { createLogEntry } = await import('./logService')
  await createLogEntry(id, null, entry.type, entry.content, null, undefined, entry.id)
  expect(page.holdsEntry(entry.id)).toBe(true)
  await page.whenSaved()
}, 2000)

it('hands over what an older release left in the list', async () => {
  localStorage.setItem('tq_offline_logs', JSON.stringify([entry]))
  const page = await openPage()
  const { forwardOfflineLogs, getOfflineLogs } = await import('./offlineLogService')
  await forwardOfflineLogs()
  expect(page.getStatus().queueSize).toBe(1)
  expect(getOfflineLogs()).toEqual([])
})

it('records the last 500 path points and queues the last 200', async () => {
  const page = await openPage()
  const { savePathPointsOffline } = await import('./offlineLogService')
  const points = Array.from({ length: 600 }, (_, index) => ({ lat: index, lng: 0, timestamp: index }))
  savePathPointsOffline(USER, points.slice(0, 300))
  savePathPointsOffline(USER, points.slice(300))
  // Of points 0 to 599 the list keeps 100 to 599, so 200 points of the first call must survive the
  // second.
  expect(JSON.parse(localStorage.getItem(`tq_offline_path_${USER}`) ?? '')).toEqual(points.slice(-500))
  await page.whenSaved()
  page.flushQueue()
  const [action] = JSON.parse(localStorage.getItem('tq_offline_queue') ?? '')
  // The first action in the queue must already carry points 400 to 599, all from the second call.
  expect(action.payload.locations).toEqual(points.slice(-200))
})

it('leaves no path on the device at the sign-out, and queues what may not be sent yet', async () => {
  const page = await openPage()
  const { stowPath, savePathPointsOffline } = await import('./offlineLogService')
  const points = [1, 2, 3].map((hour) => ({ lat: hour, lng: 0, timestamp: hour * 3_600_000 }))
  localStorage.setItem(`tq_path_${USER}`, JSON.stringify(points))
  // The last save lies at 2.5 hours, so of the points at 1, 2 and 3 hours only the third is still
  // unsaved.
  localStorage.setItem(`tq_last_path_save:${USER}`, String(2.5 * 3_600_000))
  savePathPointsOffline(USER, points.slice(2))
  stowPath(USER)
  // The pattern covers both path keys but not the time of the last save, which may stay.
  expect(Object.keys(localStorage).filter((key) => /^tq_(offline_)?path_/.test(key))).toEqual([])
  await page.whenSaved()
  page.flushQueue()
  const [action] = JSON.parse(localStorage.getItem('tq_offline_queue') ?? '')
  // A set, since the third point lies in both lists and may be queued twice.
  expect(new Set(action.payload.locations.map(({ lat }: { lat: number }) => lat))).toEqual(new Set([3]))
})
