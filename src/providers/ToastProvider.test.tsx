import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { ToastPlace } from './ToastContainer'
import { type ToastContextValue, ToastProvider, useToast } from './ToastProvider'

let toast: ToastContextValue

beforeEach(() => {
  vi.useFakeTimers()
  render(
    <ToastProvider>
      <Screen />
    </ToastProvider>,
  )
})
afterEach(() => {
  cleanup()
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

function Screen() {
  toast = useToast()
  return null
}

const shownTitles = () => screen.queryAllByRole('alert').map((alert) => alert.querySelector('p')?.textContent)
const pass = (durationMs: number) => act(() => vi.advanceTimersByTime(durationMs))

it.each<[string, () => void, number]>([
  ['success', () => toast.success('Saved'), 5000],
  ['success with undo', () => toast.success('Deleted', undefined, { onUndo: () => {} }), 6000],
  ['error', () => toast.error('Failed'), 8000],
  ['warning', () => toast.warning('Weak signal'), 5000],
  ['info', () => toast.info('Shift starts'), 5000],
  ['one without a duration', () => toast.addToast({ type: 'info', title: 'Hello' }), 5000],
])('lets %s go by itself', (_, show, durationMs) => {
  act(show)
  pass(durationMs - 1)
  expect(shownTitles()).toHaveLength(1)
  pass(1)
  expect(shownTitles()).toEqual([])
})

it.each([
  ['Retry', (run: () => void) => toast.error('Upload Failed', 'Please try again.', { onRetry: run })],
  ['Undo', (run: () => void) => toast.success('Log deleted', undefined, { onUndo: run })],
])('runs %s once and goes', (label, show) => {
  const run = vi.fn()
  act(() => show(run))
  fireEvent.click(screen.getByRole('button', { name: label }))
  expect(run).toHaveBeenCalledOnce()
  expect(shownTitles()).toEqual([])
})

it('keeps an error with a retry until it is answered', () => {
  act(() => toast.error('Upload Failed', undefined, { onRetry: () => {} }))
  pass(3_600_000)
  expect(shownTitles()).toEqual(['Upload Failed'])
  fireEvent.click(screen.getByRole('button', { name: 'Dismiss' }))
  expect(shownTitles()).toEqual([])
})

it('shows what is said again once, for its whole time, but each "Undo"', () => {
  const approve = () => act(() => toast.success('Timesheet Approved', 'Shift marked as approved.'))
  approve()
  act(() => toast.error('Save Failed', 'Try again.'))
  pass(3000)
  approve()
  act(() => toast.error('Save Failed', 'No network.'))
  expect(shownTitles()).toEqual(['Save Failed', 'Timesheet Approved', 'Save Failed'])
  pass(4999)
  expect(shownTitles()).toContain('Timesheet Approved')
  pass(1)
  expect(shownTitles()).not.toContain('Timesheet Approved')
  act(() => toast.clearAll())
  for (const onUndo of [vi.fn(), vi.fn()]) act(() => toast.success('Log deleted', undefined, { onUndo }))
  expect(shownTitles()).toEqual(['Log deleted', 'Log deleted'])
})

it('waits with its time until somebody looks at the page', () => {
  const look = vi.spyOn(document, 'visibilityState', 'get').mockReturnValue('hidden')
  const turn = (state: DocumentVisibilityState) => {
    look.mockReturnValue(state)
    act(() => void document.dispatchEvent(new Event('visibilitychange')))
  }
  act(() => void toast.error('Handoff Note Not Sent'))
  pass(60_000)
  turn('visible')
  expect(shownTitles()).toEqual(['Handoff Note Not Sent'])
  pass(7999)
  expect(shownTitles()).toHaveLength(1)
  pass(1)
  expect(shownTitles()).toEqual([])
  look.mockRestore()
})

it('keeps a toast that only code may take away, and stacks all others below it', () => {
  let id = ''
  act(() => {
    id = toast.addToast({ type: 'warning', title: 'Uploading', duration: 0, dismissible: false })
    for (let count = 1; count <= 9; count++) toast.info(`Toast ${count}`)
  })
  expect(shownTitles()).toEqual(['Uploading', ...Array.from({ length: 9 }, (_, index) => `Toast ${index + 1}`)])
  expect(new Set(toast.toasts.map((shown) => shown.id)).size).toBe(10)
  pass(60_000)
  expect(shownTitles()).toEqual(['Uploading'])
  expect(screen.queryByRole('button', { name: 'Dismiss' })).toBeNull()
  act(() => toast.removeToast(id))
  expect(shownTitles()).toEqual([])
})

it('tells a toast once, although a sheet takes it to another place', () => {
  vi.stubGlobal('matchMedia', () => Object.assign(new EventTarget(), { matches: true }))
  vi.spyOn(Element.prototype, 'getClientRects').mockReturnValue({ length: 1 } as DOMRectList)
  act(() => toast.info('Shift starts'))
  const sheet = render(<ToastPlace />)
  expect(sheet.container.textContent).toBe('Shift starts')
  expect(shownTitles()).toEqual([])
  act(() => toast.info('Next'))
  expect(shownTitles()).toEqual(['Next'])
})

it('shows two at a time on a phone: each for its whole time, in the place above the buttons, past one that stays', () => {
  vi.stubGlobal('matchMedia', () => Object.assign(new EventTarget(), { matches: true }))
  // Nothing has a size here.
  vi.spyOn(Element.prototype, 'getClientRects').mockReturnValue({ length: 1 } as DOMRectList)
  cleanup()
  render(
    <ToastProvider>
      <Screen />
      <section>
        <ToastPlace />
      </section>
    </ToastProvider>,
  )
  act(() => {
    toast.info('Toast 1')
    toast.info('Toast 2')
    toast.error('Upload Failed', undefined, { onRetry: () => {} })
    toast.error('Sync Failed', undefined, { onRetry: () => {} })
    toast.info('Toast 3')
    toast.info('Toast 4')
  })
  const seen = [shownTitles()]
  for (let count = 1; count <= 3; count++) {
    pass(5000)
    seen.push(shownTitles())
  }
  expect(seen).toEqual([
    ['Toast 1', 'Toast 2'],
    ['Upload Failed', 'Toast 3'],
    ['Upload Failed', 'Toast 4'],
    ['Upload Failed', 'Sync Failed'],
  ])
  expect(screen.getAllByRole('alert')[0]?.closest('section')).not.toBeNull()

  act(() => {
    toast.clearAll()
    for (const title of ['Dana is on it', 'Noor is on it']) toast.addToast({ type: 'info', title, duration: 3_600_000 })
  })
  pass(1)
  act(() => void toast.error('Not Acknowledged', undefined, { onRetry: () => {} }))
  act(() => void toast.info('Patrol Started'))
  expect(shownTitles(), 'what stays for an hour leaves the way free').toEqual(['Not Acknowledged', 'Patrol Started'])
})
