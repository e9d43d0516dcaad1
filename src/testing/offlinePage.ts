import { IDBFactory } from 'fake-indexeddb'
import 'fake-indexeddb/auto'
import { afterEach, vi } from 'vitest'
import type { OfflineService } from '../services/offlineService'

const open = new Set<OfflineService>()

/** The offline queue of a new page on the same device. Pages opened before live on until `kill`. */
export async function openPage(): Promise<OfflineService> {
  vi.resetModules()
  const { offlineService } = await import('../services/offlineService')
  open.add(offlineService)
  // Answers at once without a signed-in person, but not before the stored actions are there.
  await offlineService.syncAll()
  return offlineService
}

const waitForever = () => new Promise(() => {})

/** Ends a page as a phone does: without a word to it, and what was not on disk yet is lost. */
export function kill(page: OfflineService): void {
  page.destroy()
  // biome-ignore lint/complexity/useLiteralKeys: no page can do this to itself.
  Object.assign(page['store'], { run: waitForever, connect: waitForever })
  open.delete(page)
}

afterEach(() => {
  for (const page of open) kill(page)
  localStorage.clear()
  globalThis.indexedDB = new IDBFactory()
})
