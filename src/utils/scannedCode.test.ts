import { expect, it } from 'vitest'
import type { Checkpoint } from '../types/site'
import { findScannedCheckpoint } from './scannedCode'

const checkpoints = ['gate-1', 'gate-11'].map((id): Checkpoint => ({ id, name: id }))

it.each([
  ['gate-11', 'gate-11'],
  ['https://app.example.com/scan?cp=gate-11&site=s', 'gate-11'],
  ['/scan?cp=gate-1', 'gate-1'],
  ['{"id":"gate-11","type":"CHECKPOINT"}', 'gate-11'],
  ['checkpoint:gate-1', 'gate-1'],
  ['{"id":"gate-1","type":"SITE"}', 'gate-1'],
  ['https://example.com/?cp=elsewhere', undefined],
  ['12', undefined],
])('reads %s as %s', (code, expected) => {
  expect(findScannedCheckpoint(checkpoints, code)?.id).toBe(expected)
})
