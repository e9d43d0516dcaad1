import { fireEvent, render, screen } from '@testing-library/react'
import { expect, test } from 'vitest'
import { Picture } from './Picture'

test('a picture that cannot be had says so, and another one gets its own try', () => {
  const { rerender } = render(<Picture src="/gone.jpg" alt="Bent fence" />)
  fireEvent.error(screen.getByRole('img'))
  expect(screen.getByText('Unavailable')).toBeTruthy()
  rerender(<Picture src="/there.jpg" alt="Bent fence" />)
  expect(screen.getByRole('img', { name: 'Bent fence' })).toBeTruthy()
})
