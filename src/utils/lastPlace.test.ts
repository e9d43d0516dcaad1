import { expect, it } from 'vitest'
import type { LogEntry } from '../types/log'
import { findLastPlace } from './lastPlace'

it('finds the newest place, not the one that the last entry repeats', () => {
  const start = { lat: 1, lng: 1, timestamp: 1000 }
  const scan = { timestamp: 5000, location: { lat: 2, lng: 2 } }
  const roundEnd = { timestamp: 6000, location: start }
  const logs = [scan, roundEnd, { timestamp: 7000 }] as LogEntry[]
  expect(findLastPlace(logs, start)).toEqual({ lat: 2, lng: 2, timestamp: 5000 })
  expect(findLastPlace([], start)).toBe(start)
  expect(findLastPlace(logs, { ...start, timestamp: 8000 })).toEqual({ ...start, timestamp: 8000 })
})
