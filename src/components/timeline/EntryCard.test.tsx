import { cleanup, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { ThemeProvider } from '../../providers/ThemeProvider'
import { EntryCard } from './EntryCard'

vi.mock('../../config/mapboxConfig', () => ({ MAP_ACCESS_TOKEN: 'pk.x', staticMapUrl: () => '/map.png' }))

afterEach(cleanup)

it.each([
  ['at the site', false, 1],
  ['two kilometres away', true, 0],
  ['at a site that was never located', undefined, 0],
])('calls the place of a check-in verified or not: %s', (_, offSiteWarning, badgeCount) => {
  const metadata = { isManualCheckIn: true, lat: 40, lng: -70, offSiteWarning, siteDistanceMeters: 2000 }
  const entry = {
    id: 'e',
    type: 'SYSTEM',
    content: 'Manual Location Check-In',
    timestamp: Date.now(),
    metadata,
  } as const
  const openFiles = { showImages: () => {}, showVideo: () => {} }
  render(
    <ThemeProvider>
      <EntryCard entry={entry} officerName="Ana Ruiz" isDeleting={false} isQueued={false} openFiles={openFiles} />
    </ThemeProvider>,
  )
  expect(screen.getByAltText('Location Verification')).toBeTruthy()
  expect(screen.queryAllByText('GPS Verified')).toHaveLength(badgeCount)
})
