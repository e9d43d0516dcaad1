import { expect, it } from 'vitest'
import { downsamplePath, sampleIndicesEvenly, simplifyPath } from './locationSampling'

/** A walk along the equator; a step of 0.0001 degrees is 11 m. */
const walk = (points: number, step: number) =>
  Array.from({ length: points }, (_, index) => ({ lat: 0, lng: index * step }))

it.each([
  [3, 5, [0, 1, 2]],
  [10, 4, [0, 3, 6, 9]],
  [10, 1, [0, 9]],
  [10, 0, [0, 9]],
])('spreads %d items over a budget of %d', (count, budget, indices) => {
  expect(sampleIndicesEvenly(count, budget)).toEqual(indices)
})

it('drops points without movement but keeps both ends', () => {
  const standing = walk(20, 0.000001)
  expect(simplifyPath(standing)).toEqual([standing[0], standing[19]])

  const slow = walk(7, 0.00003)
  expect(simplifyPath(slow)).toEqual([slow[0], slow[2], slow[4], slow[6]])
})

it('thins a long path to its budget and keeps both ends', () => {
  const path = walk(1501, 0.0001)
  const simplified = simplifyPath(path, { maxPoints: 10 })
  expect(simplified).toHaveLength(10)
  const sampled = downsamplePath(path)
  expect(sampled).toHaveLength(1500)
  for (const thinned of [simplified, sampled]) {
    expect(thinned[0]).toBe(path[0])
    expect(thinned.at(-1)).toBe(path[1500])
  }
})
