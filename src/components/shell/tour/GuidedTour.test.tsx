import { cleanup, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { GuidedTour } from './GuidedTour'

afterEach(cleanup)

test('the tour leaves the way free while a dialog is open, and then begins', async () => {
  const dialog = document.createElement('div')
  dialog.role = 'dialog'
  document.body.append(dialog)
  const steps = [{ target: 'body', placement: 'center' as const, content: 'Welcome' }]
  render(<GuidedTour steps={steps} run onComplete={vi.fn()} />)
  await expect(screen.findByText('Welcome')).rejects.toThrow()
  dialog.remove()
  await screen.findByText('Welcome')
  document.body.append(dialog)
  await vi.waitFor(() => expect(screen.queryByText('Welcome')).toBeNull())
  dialog.remove()
  await screen.findByText('Welcome')
})
