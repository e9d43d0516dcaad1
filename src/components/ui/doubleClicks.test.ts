import { fireEvent } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { keepDoubleClicksTogether } from './doubleClicks'

test('a double click does nothing to the button that its first click uncovers', () => {
  keepDoubleClicksTogether()
  document.body.innerHTML = '<button>Acknowledge</button><button><i>Delete</i></button><p>Text</p>'
  const [above, beneath] = document.querySelectorAll('button')
  const onClick = vi.fn()
  document.body.addEventListener('click', ({ target }) => onClick((target as Element).textContent))
  const press = (target: Element | null | undefined, detail: number) => {
    if (!target) throw new Error('Nothing to press')
    fireEvent.mouseDown(target, { detail })
    fireEvent.click(target, { detail })
  }
  press(above, 1)
  press(beneath?.firstElementChild, 2)
  press(above, 1)
  press(above, 2)
  press(beneath, 1)
  expect(onClick.mock.calls.flat()).toEqual(['Acknowledge', 'Acknowledge', 'Acknowledge', 'Delete'])
})
