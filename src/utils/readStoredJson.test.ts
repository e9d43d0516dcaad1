import { expect, it, vi } from 'vitest'
import { readStoredJson } from './readStoredJson'

it.each([
  ['[{"lat":1}, null, 7]', [], [{ lat: 1 }]],
  ['[{"lat":1}, {"la', [], []],
  ['null', [], []],
  ['{}', [], []],
  ['{"latest":1}', {}, { latest: 1 }],
  ['null', {}, {}],
  ['[]', {}, {}],
  ['7', {}, {}],
])('reads %s as what it is to be', (stored, fallback, expected) => {
  localStorage.setItem('kept', stored)
  expect(readStoredJson<object>('kept', fallback)).toEqual(expected)
})

it.each(['null', '{"errorMs":"future","latest":{}}', '{"errorMs":1e99}'])(
  'tells the time although the stored clock is %s',
  async (stored) => {
    localStorage.setItem('tq_clock', stored)
    vi.resetModules()
    const { readTime } = await import('./clock')
    expect(Math.abs(readTime() - Date.now())).toBeLessThan(1000)
  },
)
