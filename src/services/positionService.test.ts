import { afterEach, expect, test, vi } from 'vitest'
import { Phone } from '../testing/phone'
import { getBestPosition } from './positionService'

vi.mock('../utils/wait', () => ({ wait: async () => {} }))
afterEach(() => {
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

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

test('a device that never answers is asked again, and given up in the end', async () => {
  const getCurrentPosition = vi.fn()
  vi.stubGlobal('navigator', { geolocation: { getCurrentPosition } })
  vi.useFakeTimers()
  const result = getBestPosition().catch((error: Error) => error.message)
  await vi.advanceTimersByTimeAsync(120_000)
  expect(await Promise.race([result, 'still waiting'])).toBe('The device does not answer')
  expect(getCurrentPosition).toHaveBeenCalledTimes(3)
})

test.each([
  ['OS-PLUG-GLOC-0003', 1],
  ['OS-PLUG-GLOC-0010', 3],
  ['OS-PLUG-GLOC-0007', 2],
])("the phone's failure %s is told as a browser's %d", async (code, browserCode) => {
  const phone = new Phone()
  phone.answer('Geolocation.getCurrentPosition', Object.assign(new Error('No position'), { code }))
  await expect(getBestPosition()).rejects.toMatchObject({ code: browserCode, message: 'No position' })
  phone.leave()
})
