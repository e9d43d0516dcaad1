import type { PatrolStartOptions } from '../../types/patrol'
import { readStoredJson } from '../../utils/readStoredJson'

const KEY = 'tq_begun_starts'
const MOST_STARTS = 5

/** A start on its way to the backend. */
export interface BegunStart {
  shiftId: string
  /** Of its entry in the timeline. */
  entryId: string
  options?: PatrolStartOptions
}

/** On a bad line the page may end before the answer comes: the next one then finds the patrol running, and goes on from here. */
export function keepBegunStart(start: BegunStart): void {
  try {
    // The backend may have taken an earlier one, and refuse this.
    localStorage.setItem(KEY, JSON.stringify([start, ...readStarts()].slice(0, MOST_STARTS)))
  } catch {
    // A full device starts all the same.
  }
}

export const forgetBegunStarts = () => localStorage.removeItem(KEY)

export const findBegunStart = (id: string) => readStarts().find(({ shiftId }) => shiftId === id)

const readStarts = () => readStoredJson<BegunStart[]>(KEY, [])
