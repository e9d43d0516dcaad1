import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { withRetry } from './withRetry'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it('tries four times, after 1, 2 and 4 seconds, and throws the last error', async () => {
  const start = Date.now()
  const attempts: number[] = []
  const failing = withRetry(() => {
    attempts.push(Date.now() - start)
    return Promise.reject(`failure ${attempts.length}`)
  })
  await Promise.all([expect(failing).rejects.toEqual(new Error('failure 4')), vi.runAllTimersAsync()])
  expect(attempts).toEqual([0, 1000, 3000, 7000])
})

it('gives the first result', async () => {
  const operation = vi.fn().mockRejectedValueOnce(new Error('once')).mockResolvedValue('done')
  const [result] = await Promise.all([withRetry(operation), vi.runAllTimersAsync()])
  expect(result).toBe('done')
  expect(operation).toHaveBeenCalledTimes(2)
})
