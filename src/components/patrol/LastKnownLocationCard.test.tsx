import { cleanup, render, screen } from '@testing-library/react'
import { afterEach, expect, it } from 'vitest'
import { ThemeProvider } from '../../providers/ThemeProvider'
import { LastKnownLocationCard } from './LastKnownLocationCard'

afterEach(cleanup)

it.each([
  ['21250 Hawthorne Blvd, Torrance, CA', true],
  ['21250 Hawthorne Blvd, Torrance CA 90503', true],
  ['500 Elm St, Dallas, TX 75201', false],
])('shows an officer near Los Angeles at %s: %s', (address, isShown) => {
  const location = { lat: 33.83, lng: -118.35, timestamp: Date.now() }
  const site = { name: 'Mall', address, location, geofenceRadius: 150 }
  render(
    <ThemeProvider>
      <LastKnownLocationCard site={site} guardLocation={location} onOpenMap={() => {}} />
    </ThemeProvider>,
  )
  expect(screen.queryByText('Awaiting Location') === null).toBe(isShown)
})
