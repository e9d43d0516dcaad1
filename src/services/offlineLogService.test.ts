import { expect, it, vi } from 'vitest'
import { interceptRequests } from '../testing/backend'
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

it('forwards an entry that the full list has no room for', async () => {
  const page = await openPage()
  const { queueLogOffline } = await import('./offlineLogService')
  const setItem = vi.spyOn(localStorage, 'setItem').mockImplementation(() => {
    throw new Error('QuotaExceededError')
  })
  queueLogOffline(entry)
  setItem.mockRestore()
  expect(page.holdsEntry(entry.id)).toBe(true)
  await page.whenSaved()
})

it('keeps an entry whose page ends while it is being written', async () => {
  interceptRequests(() => 'cut')
  await openPage()
  const send = globalThis.fetch
  vi.stubGlobal('fetch', () => new Promise(() => {}))
  const { createLogEntry } = await import('./logService')
  const setItem = vi.spyOn(localStorage, 'setItem').mockImplementation(() => {
    throw new Error('QuotaExceededError')
  })
  void createLogEntry(USER, null, entry.type, entry.content, null, undefined, entry.id)
  setItem.mockRestore()
  const { forwardOfflineLogs: forwardInSamePage } = await import('./offlineLogService')
  await forwardInSamePage()
  vi.stubGlobal('fetch', send)

  const page = await openPage()
  expect(page.holdsEntry(entry.id)).toBe(false)
  const { forwardOfflineLogs } = await import('./offlineLogService')
  await forwardOfflineLogs()
  expect(page.holdsEntry(entry.id)).toBe(true)
})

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
  expect(JSON.parse(localStorage.getItem(`tq_offline_path_${USER}`) ?? '')).toEqual(points.slice(-500))
  await page.whenSaved()
  page.flushQueue()
  const [action] = JSON.parse(localStorage.getItem('tq_offline_queue') ?? '')
  expect(action.payload.locations).toEqual(points.slice(-200))
})
