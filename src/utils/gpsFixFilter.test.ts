/*
 * Feeds a filter with fixes at chosen times and checks which it accepts and why it refuses the
 * others. Each case builds its own filter, for verdicts depend on the fixes judged before. Passing
 * the time to each call keeps the real clock out.
 */
import { expect, it, test } from 'vitest'
import { GpsFixFilter } from './gpsFixFilter'

const NOW = 1_800_000_000_000
/**
 * Yields the two arguments of judge: the fix, taken ageMs before its receipt, and the time of
 * receipt.
 */
const fix = (lng: number, atMs: number, accuracy = 10, ageMs = 0) =>
  [{ lat: 40, lng, accuracy, takenAt: NOW + atMs - ageMs }, NOW + atMs] as const

// 0.006 degrees are 666 m, less 10 m of accuracy for either fix 646 m. Over 10 s that is 65 m/s,
// over 20 s only 32. An accuracy of 200 m leaves 456 m, below the limit of 500.
test.each([
  ['31 s old', fix(-75, 1000, 10, 31_000), 'stale'],
  ['29 s old', fix(-75, 1000, 10, 29_000), 'accepted'],
  ['500 m further after a second', fix(-74.994, 1000), 'instant_jump_646m'],
  ['the same after 20 s', fix(-74.994, 20_000), 'accepted'],
  ['the same after 10 s', fix(-74.994, 10_000), 'speed_65mps'],
  ['the same with a vague fix', fix(-74.994, 1000, 200), 'accepted'],
])('a fix %s', (_, [raw, now], outcome) => {
  const filter = new GpsFixFilter()
  filter.judge(...fix(-75, 0))
  const verdict = filter.judge(raw, now)
  const name = verdict.isAccepted ? 'accepted' : verdict.reason === 'stale' ? 'stale' : verdict.description
  expect(name).toBe(outcome)
})

it('takes the fifth jump in a row for a real move', () => {
  const filter = new GpsFixFilter()
  filter.judge(...fix(-75, 0))
  // The fifth becomes the new reference, so the sixth lies no distance from it.
  const outcomes = [1, 2, 3, 4, 5, 6].map((count) => filter.judge(...fix(-74, count * 100)).isAccepted)
  expect(outcomes).toEqual([false, false, false, false, true, true])
})

it('trusts fixes that all seem equally old, for the phone runs ahead, but not an old one delivered again', () => {
  const filter = new GpsFixFilter()
  // The second has the same takenAt as the first and is refused as a repeat. The third was taken
  // later and its age differs by just 500 ms, so it passes.
  const outcomes = [
    fix(-75, 0, 10, 60_000),
    fix(-75, 500, 10, 60_500),
    fix(-75, 1000, 10, 60_000),
    fix(-75, 9000, 10, 60_200),
  ]
  expect(outcomes.map(([raw, now]) => filter.judge(raw, now).isAccepted)).toEqual([false, false, true, true])
})
