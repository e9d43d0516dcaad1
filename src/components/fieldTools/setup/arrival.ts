import { HOUR_MS } from '../../../config/constants'
import { readTime } from '../../../utils/clock'
import { readStoredJson } from '../../../utils/readStoredJson'

const KEY = 'tq_arrival'
const MAX_AGE_MS = 12 * HOUR_MS

interface Arrival {
  userId: string
  siteId: string
  time: number
}

/** A patrol can't begin without a network. Its record says later since when the officer stood there. */
export function noteArrival(userId: string, siteId: string): void {
  if (readArrival(userId, siteId)) return
  try {
    localStorage.setItem(KEY, JSON.stringify({ userId, siteId, time: readTime() } satisfies Arrival))
  } catch {
    // The patrol begins on a full device, too.
  }
}

export function readArrival(userId: string, siteId: string): number | undefined {
  const arrival = readStoredJson<Partial<Arrival>>(KEY, {})
  const isOwn = arrival.userId === userId && arrival.siteId === siteId
  return isOwn && Number(arrival.time) > readTime() - MAX_AGE_MS ? arrival.time : undefined
}

export const forgetArrival = () => localStorage.removeItem(KEY)
