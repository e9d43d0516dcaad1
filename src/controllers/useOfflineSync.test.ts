import { act, renderHook } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { offlineService } from '../services/offlineService'
import { useOfflineSync } from './useOfflineSync'

const sent = { success: true, synced: 1, failed: 0, remaining: 0, storageWarning: null }

afterEach(() => {
  vi.restoreAllMocks()
  offlineService.clearQueue()
})

function setOnline(isOnline: boolean) {
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(isOnline)
  act(() => void window.dispatchEvent(new Event(isOnline ? 'online' : 'offline')))
}

it('counts what waits, and sends it when the network returns', async () => {
  const syncAll = vi.spyOn(offlineService, 'syncAll').mockResolvedValue(sent)
  const { result, unmount } = renderHook(() => useOfflineSync())
  setOnline(false)
  act(() => void offlineService.enqueueChat('u', null, 'Hello', null))
  expect(result.current).toMatchObject({ isOnline: false, pendingCount: 1, lastSyncResult: null })
  expect(await result.current.triggerSync()).toMatchObject({ success: false, failed: 0, remaining: 1 })
  expect(syncAll).not.toHaveBeenCalled()

  setOnline(true)
  await vi.waitFor(() =>
    expect(result.current).toMatchObject({ isOnline: true, isSyncing: false, lastSyncResult: sent }),
  )
  unmount()
  setOnline(true)
  expect(syncAll).toHaveBeenCalledTimes(1)
})

it('reports a sync that breaks', async () => {
  vi.spyOn(offlineService, 'syncAll').mockRejectedValue(new Error('Broken'))
  const { result } = renderHook(() => useOfflineSync())
  await act(() => result.current.triggerSync())
  expect(result.current).toMatchObject({ isSyncing: false, lastSyncResult: { success: false, failed: 1 } })
})
