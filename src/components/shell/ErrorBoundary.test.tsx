import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { Suspense } from 'react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { lazyWithRetry, lazyWithRetryNamed } from '../ui/lazyWithRetry'
import { ErrorBoundary } from './ErrorBoundary'
import { ErrorFallback } from './ErrorFallback'

const RELOAD_KEY = 'tq_chunk_reload_attempted'
const LOAD_FAILURE = new TypeError('Failed to fetch dynamically imported module: /assets/Home.js')

const isErrorShown = () => screen.queryByText('Something went wrong') !== null
const press = (name: string) => act(async () => fireEvent.click(screen.getByRole('button', { name })))
const reload = vi.spyOn(window.location, 'reload').mockImplementation(() => {})
const leave = vi.spyOn(window.location, 'assign').mockImplementation(() => {})

beforeEach(() => {
  sessionStorage.clear()
  localStorage.clear()
  vi.clearAllMocks()
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterEach(cleanup)

const open = (Screen: React.ComponentType) =>
  act(async () => {
    render(
      <ErrorBoundary>
        <Suspense>
          <Screen />
        </Suspense>
      </ErrorBoundary>,
    )
  })

it('reloads the page once for a screen that cannot be loaded, then shows the error page and tries again', async () => {
  const load = vi.fn<() => Promise<{ Home: React.ComponentType }>>().mockRejectedValue(LOAD_FAILURE)
  await open(lazyWithRetryNamed(load, 'Home'))
  expect(reload).toHaveBeenCalledOnce()
  expect(sessionStorage.getItem(RELOAD_KEY)).toBe('true')
  expect(isErrorShown()).toBe(false)
  cleanup()

  // After the reload, the code is asked for afresh.
  await open(lazyWithRetryNamed(load, 'Home'))
  expect(reload).toHaveBeenCalledOnce()
  expect(isErrorShown()).toBe(true)
  expect(sessionStorage.getItem(RELOAD_KEY)).toBeNull()

  load.mockResolvedValue({ Home: () => 'Home is here' })
  await press('Try Again')
  expect(screen.getByText('Home is here')).toBeDefined()
})

it.each([
  'error loading dynamically imported module: /assets/Home.js',
  'Importing a module script failed.',
  "'text/html' is not a valid JavaScript MIME type.",
  'Unable to preload CSS for /assets/Home.css',
])('knows a file that is gone by "%s"', async (words) => {
  await open(lazyWithRetry(() => Promise.reject(new TypeError(words)), 'Home'))
  expect(reload).toHaveBeenCalledOnce()
  expect(isErrorShown()).toBe(false)
})

it('keeps the page when the network is gone, and tries again once it is back', async () => {
  const network = vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)
  const load = vi.fn<() => Promise<{ Home: React.ComponentType }>>().mockRejectedValue(LOAD_FAILURE)
  await open(lazyWithRetryNamed(load, 'Home'))
  expect(reload).not.toHaveBeenCalled()
  expect(isErrorShown()).toBe(true)
  network.mockRestore()
  load.mockResolvedValue({ Home: () => 'Home is here' })
  await act(async () => void window.dispatchEvent(new Event('online')))
  expect(screen.getByText('Home is here')).toBeDefined()
})

it('allows another reload after a success, and none for other failures', async () => {
  sessionStorage.setItem(RELOAD_KEY, 'true')
  const First = lazyWithRetry(async () => ({ First: () => 'First export', Second: () => 'Second' }), 'First')
  await open(First)
  expect(screen.getByText('First export')).toBeDefined()
  expect(sessionStorage.getItem(RELOAD_KEY)).toBeNull()
  cleanup()

  sessionStorage.setItem(RELOAD_KEY, 'true')
  await First.preload()
  expect(sessionStorage.getItem(RELOAD_KEY)).toBeNull()

  await open(lazyWithRetry(() => Promise.reject(new Error('Unexpected end of input')), 'Broken'))
  expect(reload).not.toHaveBeenCalled()
  expect(isErrorShown()).toBe(true)
  cleanup()

  await open(lazyWithRetryNamed(async () => ({}) as { Home: React.ComponentType }, 'Home'))
  expect(isErrorShown()).toBe(true)
})

it('does not reload for ever for a screen inside another', async () => {
  for (const isErrorExpected of [false, true]) {
    const Inner = lazyWithRetry(() => Promise.reject(LOAD_FAILURE), 'Inner')
    await open(lazyWithRetry(async () => ({ Inner }), 'Outer'))
    expect(reload).toHaveBeenCalledOnce()
    expect(isErrorShown()).toBe(isErrorExpected)
    cleanup()
  }
})

it.each([
  ['a stored user', { id: 'u1', email: 'ana@agency.test', role: 'GUARD' }, '/dashboard'],
  ['an unreadable user', { id: 'u1' }, '/login'],
])('leads to the right home with %s', async (_, user, path) => {
  localStorage.setItem('tq_user', JSON.stringify(user))
  const onError = vi.fn()
  const failure = new RangeError('No such shift')
  render(
    <ErrorBoundary onError={onError}>
      <Thrower failure={failure} />
    </ErrorBoundary>,
  )
  expect(screen.getByText('RangeError: No such shift')).toBeDefined()
  expect(onError).toHaveBeenCalledExactlyOnceWith(
    failure,
    expect.objectContaining({ componentStack: expect.any(String) }),
  )
  await press('Go to Dashboard')
  expect(leave).toHaveBeenCalledExactlyOnceWith(path)
})

it.each([
  ['a rejection with a text', reject('The roster is gone'), 'Error: The roster is gone'],
  ['a rejection without a reason', reject(undefined), 'Error: Unhandled promise rejection'],
  ['an uncaught error', new ErrorEvent('error', { error: new TypeError('x is null') }), 'TypeError: x is null'],
  ['an error event without an error', new ErrorEvent('error', { message: 'Script error.' }), null],
  ['a dropped connection', reject(new TypeError('Failed to fetch')), null],
  ['code that an iPhone could not load', reject(new TypeError('Importing a module script failed.')), null],
])('answers %s anywhere on the page', async (_, event, details) => {
  render(<ErrorBoundary captureRuntimeErrors>Patrol</ErrorBoundary>)
  render(<ErrorBoundary>Bystander</ErrorBoundary>)
  await act(async () => window.dispatchEvent(event))
  expect(screen.getByText('Bystander')).toBeDefined()
  if (details === null) {
    expect(screen.getByText('Patrol')).toBeDefined()
    return
  }
  expect(screen.getByText(details)).toBeDefined()
  await press('Try Again')
  expect(screen.getByText('Patrol')).toBeDefined()
})

it('offers to reload only when there is nothing else to do', async () => {
  render(<ErrorFallback onReload={() => window.location.reload()} />)
  expect(screen.getAllByRole('button')).toHaveLength(1)
  expect(screen.queryByText('View error details')).toBeNull()
  await press('Reload Page')
  expect(reload).toHaveBeenCalledOnce()
})

function Thrower({ failure }: { failure: Error }): never {
  throw failure
}

function reject(reason: unknown): Event {
  return Object.assign(new Event('unhandledrejection'), { reason })
}
