import { fireEvent, render, screen } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { AdminShortcuts } from './AdminShortcuts'

it('moves between tabs by single keys, but not while somebody types or works in a dialog', async () => {
  const switchTab = vi.fn()
  const draw = (isFormOpen: boolean) => (
    <>
      <AdminShortcuts switchTab={switchTab} />
      <input type="search" />
      {isFormOpen && <div role="dialog" />}
    </>
  )
  const { rerender } = render(draw(true))
  const press = (key: string, target: Element = document.body, more = {}) => fireEvent.keyDown(target, { key, ...more })
  const field = screen.getByRole('searchbox')
  press('G', document.body, { ctrlKey: true })
  press('G', document.body, { shiftKey: true })
  press('g', field)
  // As after a press on a call for help, above the form.
  press('g')
  rerender(draw(false))
  press('l')
  expect(switchTab).not.toHaveBeenCalled()
  press('G')
  expect(switchTab).toHaveBeenLastCalledWith('personnel')

  press('?', document.body, { shiftKey: true })
  const help = await screen.findByRole('dialog', { name: 'Keyboard Shortcuts' }, { timeout: 10_000 })
  expect([...help.querySelectorAll('dd')].map(({ textContent }) => textContent)).toEqual(
    'C G S R I , / Esc ?'.split(' '),
  )
  press('s', help)
  expect(switchTab).toHaveBeenLastCalledWith('sites')
})
