import { fireEvent, render, screen, waitFor } from '@testing-library/react'
import { useState } from 'react'
import { expect, it } from 'vitest'
import { Dialog } from './Dialog'
import { ScreenBehind } from './screenBehind'

function Note({ title }: { title: string }) {
  const [text, setText] = useState('')
  return (
    <Dialog title={title} onClose={() => {}}>
      <input value={text} onChange={({ target }) => setText(target.value)} />
    </Dialog>
  )
}

it('A dialog waits with its entries while its screen lies behind another; one that opens there is seen', async () => {
  const draw = (isBehind: boolean, titles: string[]) => (
    <ScreenBehind value={isBehind}>
      {titles.map((title) => (
        <Note key={title} title={title} />
      ))}
    </ScreenBehind>
  )
  const { rerender } = render(draw(false, ['Report']))
  fireEvent.change(screen.getByRole('textbox'), { target: { value: 'Fence cut' } })
  rerender(draw(true, ['Report']))
  await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull())
  rerender(draw(true, ['Report', 'When did your watch end?']))
  expect(screen.getByRole('dialog', { name: 'When did your watch end?' })).toBeDefined()
  rerender(draw(false, ['Report']))
  await waitFor(() => expect(screen.getAllByRole('dialog')).toHaveLength(1))
  expect(screen.getByRole<HTMLInputElement>('textbox').value).toBe('Fence cut')
})
