import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { ToastProvider } from '../../providers/ToastProvider'
import type { ScheduledReport } from '../../types/scheduledReport'
import type { Site } from '../../types/site'
import { wait } from '../../utils/wait'
import { AddToSchedulesModal } from './AddToSchedulesModal'

afterEach(cleanup)

it('is not answered by a press that was meant for the page, since nobody asks again', async () => {
  const onClose = vi.fn()
  render(
    <ToastProvider>
      <AddToSchedulesModal
        site={{ name: 'Quay', clientName: 'Calder Builders' } as Site}
        schedules={[{ id: 'daily', name: 'Daily', recipients: ['rita@calder.test'] } as ScheduledReport]}
        likely={['daily']}
        onConfirm={async () => {}}
        onClose={onClose}
      />
    </ToastProvider>,
  )
  await wait(10)
  fireEvent.pointerDown(document.body)
  fireEvent.click(document.body)
  await wait(10)
  expect(onClose).not.toHaveBeenCalled()
  fireEvent.click(screen.getByRole('button', { name: 'Not Now' }))
  expect(onClose).toHaveBeenCalledOnce()
})
