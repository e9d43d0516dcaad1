import { expect, test } from 'vitest'
import { gatherVisits } from './patrolRounds'

const MINUTE = 60_000

/** "A0 B7": checkpoint A at minute 0, B at minute 7; a "?" behind marks a scan that proved nothing. */
function readScans(text: string) {
  return text.split(' ').map((word) => ({
    key: word.charAt(0),
    name: word.charAt(0),
    scanMethod: 'QR',
    timestamp: Number.parseInt(word.slice(1), 10) * MINUTE,
    verified: !word.endsWith('?'),
  }))
}

test.each([
  ['rounds in the same order', 'A0 B7 C14 A120 B127 C134', { A: [0, 120], B: [7, 127], C: [14, 134], D: [null, null] }],
  ['the first one left out at first', 'B0 C7 A120 B127 C134', { A: [null, 120], B: [0, 127], C: [7, 134] }],
  ['walked the other way round', 'A0 B7 C14 C120 B127 A134', { A: [0, 134], B: [7, 127], C: [14, 120] }],
  ['a code read twice, and one that failed at first', 'A0 A1 B5? B7 C14', { A: [0], B: [7], C: [14] }],
  ['one checkpoint alone', 'A0 A60 A120', { A: [0, 60, 120], B: [null, null, null] }],
])('%s', (_, scans, expected: Record<string, (number | null)[]>) => {
  const checkpoints = ['A', 'B', 'C', 'D'].map((key) => ({ key, name: key, scanMethod: 'QR' }))
  const visits = gatherVisits(readScans(scans), checkpoints)
  const times = visits.map(({ name, rounds }) => [name, rounds.map((visit) => visit && visit.timestamp / MINUTE)])
  expect(Object.fromEntries(times)).toMatchObject(expected)
})
