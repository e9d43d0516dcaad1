import { act, renderHook } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { useStatedEnd } from './useStatedEnd'

it('takes the later 1:30 AM of the night in which clocks go back, where something was recorded after the first', () => {
  vi.stubEnv('TZ', 'America/Los_Angeles')
  const [start, lastSign] = ['2024-11-03T03:00Z', '2024-11-03T09:10Z'].map(Date.parse) as [number, number]
  const { result } = renderHook(() => useStatedEnd(start, lastSign))
  act(() => result.current.setText('2024-11-03T01:30'))
  expect(result.current.time).toBe(Date.parse('2024-11-03T09:30Z'))
  vi.unstubAllEnvs()
})
