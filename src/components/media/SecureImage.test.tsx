import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, it } from 'vitest'
import { SecureImage } from './SecureImage'

afterEach(cleanup)

it('shows the fallback at once where there is no picture to wait for', () => {
  render(<SecureImage bucket="avatars" fallbackSrc="https://example.com/nobody.svg" alt="Officer" />)
  expect(screen.getByRole('img')).toHaveProperty('src', 'https://example.com/nobody.svg')
})

it('tries a picture again that failed before another one was shown', () => {
  const show = (name: string) => <SecureImage bucket="incidents" src={`https://example.com/${name}`} alt="Evidence" />
  const { rerender } = render(show('1.jpg'))
  fireEvent.error(screen.getByRole('img'))
  expect(screen.getByRole('img').tagName).toBe('SPAN')
  rerender(show('2.jpg'))
  rerender(show('1.jpg'))
  expect(screen.getByRole('img')).toHaveProperty('src', 'https://example.com/1.jpg')
})
