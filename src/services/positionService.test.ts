import { afterEach, expect, test, vi } from 'vitest'
import { getBestPosition } from './positionService'

vi.mock('../utils/wait', () => ({ wait: async () => {} }))
afterEach(() => vi.unstubAllGlobals())

/** Accuracies in metres, or errors, in the order in which the device gives them. */
test.each<[(number | string)[], string, boolean[]]>([
  [[20], '20', [true]],
  [[1000, 999], '999', [true, true]],
  [['timeout', 300], '300', [true, false]],
  [[1500, 1500, 1500], 'Unable to get accurate GPS position - only IP-based location available', [true, true, true]],
  [[1500, 'denied', 'denied'], 'denied', [true, true, false]],
])('after %j the result is %s', async (answers, outcome, expectedHighAccuracy) => {
  const highAccuracy: (boolean | undefined)[] = []
  const getCurrentPosition = (done: PositionCallback, fail: PositionErrorCallback, options: PositionOptions) => {
    const answer = answers[highAccuracy.length]
    highAccuracy.push(options.enableHighAccuracy)
    if (typeof answer === 'number') done({ coords: { accuracy: answer }, timestamp: 1 } as GeolocationPosition)
    else fail(new Error(answer) as unknown as GeolocationPositionError)
  }
  vi.stubGlobal('navigator', { geolocation: { getCurrentPosition } })
  const result = await getBestPosition().then(
    ({ accuracy }) => String(accuracy),
    (error: Error) => error.message,
  )
  expect(result).toBe(outcome)
  expect(highAccuracy).toEqual(expectedHighAccuracy)
})
