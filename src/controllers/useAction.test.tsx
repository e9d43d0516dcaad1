import { act, cleanup, fireEvent, render, renderHook, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { ToastProvider } from '../providers/ToastProvider'
import { NetworkError, PermissionError, ValidationError } from '../utils/errors'
import { useAction } from './useAction'

afterEach(cleanup)

function SaveButton({ action }: { action: () => Promise<void> }) {
  const save = useAction(action, { title: 'Save Failed', message: 'Failed to save client.' })
  return (
    <button type="button" data-busy={save.isBusy} onClick={save.run}>
      Save
    </button>
  )
}

async function press(name: string) {
  await act(async () => {
    fireEvent.click(screen.getByRole('button', { name }))
  })
}

it('runs once for a double tap, and again after it has ended', async () => {
  let finish = () => {}
  const action = vi.fn(() => new Promise<void>((done) => (finish = done)))
  render(<SaveButton action={action} />, { wrapper: ToastProvider })
  const button = screen.getByRole('button', { name: 'Save' })
  act(() => {
    button.click()
    button.click()
  })
  expect(action).toHaveBeenCalledOnce()
  expect(button.dataset.busy).toBe('true')
  await act(async () => finish())
  expect(button.dataset.busy).toBe('false')
  await press('Save')
  expect(action).toHaveBeenCalledTimes(2)
})

it.each([
  [new ValidationError('Enter a name.', 'Name'), 'Save Failed', 'Enter a name.', false],
  [new PermissionError(), 'Permission Denied', 'You do not have permission to perform this action.', false],
  [new NetworkError(), 'Save Failed', 'Failed to save client.', true],
  [new TypeError('Failed to fetch'), 'Save Failed', 'Failed to save client.', true],
  [new Error('Network request failed: no answer in time'), 'Save Failed', 'Failed to save client.', true],
  [new Error('duplicate key value'), 'Save Failed', 'Failed to save client.', false],
  [Object.assign(new Error('The record is gone.'), { kind: 'missing' }), 'Save Failed', 'The record is gone.', false],
])('puts %o into words', async (error, title, message, canRetry) => {
  const action = vi.fn(() => Promise.reject(error))
  render(<SaveButton action={action} />, { wrapper: ToastProvider })
  await press('Save')
  const alert = screen.getByRole('alert')
  expect(alert.textContent).toContain(title)
  expect(alert.textContent).toContain(message)
  expect(screen.queryByRole('button', { name: 'Retry' }) !== null).toBe(canRetry)
  if (canRetry) {
    await press('Retry')
    expect(action).toHaveBeenCalledTimes(2)
  }
})

it('tells a form how it ended, which then shows the failure itself', async () => {
  const action = vi.fn().mockRejectedValueOnce(new TypeError('x is undefined')).mockResolvedValue('stored')
  const texts = { title: 'Save Failed', fallback: 'Not saved.', shown: 'inPlace' } as const
  const { result } = renderHook(() => useAction(action, texts), { wrapper: ToastProvider })
  expect(await act(() => result.current.run())).toBe(false)
  expect([result.current.failure, screen.queryByRole('alert')]).toEqual(['Not saved.', null])
  expect(await act(() => result.current.run())).toBe(true)
  expect(result.current.failure).toBeNull()
})

it('repeats with what is entered by then, and never after another try has succeeded', async () => {
  const saved: string[] = []
  let isConnected = false
  const saveAs = (name: string) => async () => {
    if (!isConnected) throw new NetworkError()
    saved.push(name)
  }
  const { rerender } = render(<SaveButton action={saveAs('Harbor')} />, { wrapper: ToastProvider })
  await press('Save')
  rerender(<SaveButton action={saveAs('Harbour')} />)
  isConnected = true
  await press('Retry')
  expect(saved).toEqual(['Harbour'])

  isConnected = false
  await press('Save')
  isConnected = true
  await press('Save')
  expect(saved).toEqual(['Harbour', 'Harbour'])
  expect(screen.queryByRole('button', { name: 'Retry' })).toBeNull()
})

it('leaves the message, but no "Retry", when its form is closed before or after the failure', async () => {
  let fail = () => {}
  const action = () => new Promise<void>((_, reject) => (fail = () => reject(new NetworkError())))
  const { rerender } = render(<SaveButton key="first" action={action} />, { wrapper: ToastProvider })
  await press('Save')
  await act(async () => fail())
  expect(screen.getByRole('button', { name: 'Retry' })).toBeDefined()
  rerender(<SaveButton key="second" action={action} />)
  expect(screen.getByRole('alert').textContent).toContain('Save Failed')
  expect(screen.queryByRole('button', { name: 'Retry' })).toBeNull()
  await press('Dismiss')

  await press('Save')
  rerender(<p />)
  await act(async () => fail())
  expect(screen.getAllByRole('alert')).toHaveLength(1)
  expect(screen.queryByRole('button', { name: 'Retry' })).toBeNull()
})
