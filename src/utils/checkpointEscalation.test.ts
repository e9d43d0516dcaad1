import { expect, it } from 'vitest'
import { MINUTE_MS } from '../config/constants'
import { computeCheckpointEscalation } from './checkpointEscalation'

const START = Date.UTC(2026, 0, 1)

it('expects a checkpoint that was added in mid-shift only from then on', () => {
  const checkpoint = { name: 'Gate', requiredCadenceMin: 60, knownSince: START + 300 * MINUTE_MS }
  const levels = [389, 390].map(
    (minute) => computeCheckpointEscalation(checkpoint, START, START + minute * MINUTE_MS, 0)?.level,
  )
  expect(levels).toEqual([undefined, 1])
})

it.each([
  // minutes into the shift, level so far, last scan, the new level
  [89, 0, null, null],
  [90, 0, null, 1],
  [90, 1, null, null],
  [135, 0, null, 2],
  [150, 2, null, 3],
  [150, 3, null, null],
  [200, 0, 100, 1],
  [11_600, 0, null, null],
])('%i minutes into the shift, at level %i and scanned at %s, a checkpoint raises %s', (minute, known, scan, level) => {
  const lastScanned = scan === null ? undefined : START + scan * MINUTE_MS
  const checkpoint = { name: 'Gate', lastScanned, requiredCadenceMin: 0 }
  const escalation = computeCheckpointEscalation(checkpoint, START, START + minute * MINUTE_MS, known)
  expect(escalation?.level ?? null).toBe(level)
})
