import type { PatrolStartOptions } from '../../types/patrol'
import { readStoredJson } from '../../utils/readStoredJson'

const KEY = 'tq_begun_start'

/** A start on its way to the backend. */
export interface BegunStart {
  shiftId: string
  /** Of its entry in the timeline. */
  entryId: string
  options?: PatrolStartOptions
}

/** On a bad line the page may end before the answer comes: the next one then finds the patrol running, and goes on from here. */
export function keepBegunStart(userId: string, start: BegunStart | null): void {
  try {
    if (start) localStorage.setItem(KEY, JSON.stringify({ userId, ...start }))
    else localStorage.removeItem(KEY)
  } catch {
    // A full device starts all the same.
  }
}

export function findBegunStart(userId: string, shiftId: string): BegunStart | null {
  const start = readStoredJson<Partial<BegunStart & { userId: string }>>(KEY, {})
  return start.userId === userId && start.shiftId === shiftId ? (start as BegunStart) : null
}
