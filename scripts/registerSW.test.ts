import { readFileSync } from 'node:fs'
import { runInNewContext } from 'node:vm'
import { expect, it, vi } from 'vitest'

const SCRIPT = readFileSync('public/registerSW.js', 'utf8')

it("asks for the app's files again after the first fetch of them broke off", async () => {
  vi.useFakeTimers()
  const registration = {
    installing: Object.assign(new EventTarget(), { state: 'installing' }),
    active: null as unknown,
  }
  const register = vi.fn(async () => registration)
  const window = new EventTarget()
  runInNewContext(SCRIPT, { window, navigator: { serviceWorker: { register } }, console, setTimeout })
  const settle = async (state: string) => {
    await vi.advanceTimersByTimeAsync(0)
    Object.assign(registration.installing, { state }).dispatchEvent(new Event('statechange'))
    registration.installing = Object.assign(new EventTarget(), { state: 'installing' })
    await vi.advanceTimersByTimeAsync(60_000)
  }

  window.dispatchEvent(new Event('load'))
  await settle('redundant')
  expect(register).toHaveBeenCalledTimes(2)

  await settle('activated')
  expect(register).toHaveBeenCalledTimes(2)
})
