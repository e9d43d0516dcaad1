import { cleanup, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { CertificationList } from './CertificationList'

// Evening: days of expiry are stored as their first moment.
beforeEach(() => vi.useFakeTimers({ now: new Date(2026, 2, 10, 21) }))
afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

it.each([
  ['Expiring', 10],
  ['Expired', 9],
])('calls a certificate "%s" whose last day is March %i', (badge, day) => {
  const certificate = { id: 'c1', title: 'First Aid', imageUrl: '', dateAdded: 0, expiration: Date.UTC(2026, 2, day) }
  render(<CertificationList certifications={[certificate]} />)
  expect(screen.getByText(badge)).toBeDefined()
})
