import { cleanup, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { ThemeProvider } from '../../providers/ThemeProvider'
import type { LogEntry } from '../../types/log'
import { EntryCard } from './EntryCard'

vi.mock('../../config/mapboxConfig', () => ({ MAP_ACCESS_TOKEN: 'pk.x', staticMapUrl: () => '/map.png' }))

afterEach(cleanup)

it.each([
  ['at the site', false, 1],
  ['two kilometres away', true, 0],
  ['at a site that was never located', undefined, 0],
])('calls the place of a check-in verified or not: %s', (_, offSiteWarning, badgeCount) => {
  const metadata = { isManualCheckIn: true, lat: 40, lng: -70, offSiteWarning, siteDistanceMeters: 2000 }
  show({ id: 'e', type: 'SYSTEM', content: 'Manual Location Check-In', timestamp: Date.now(), metadata })
  expect(screen.getByAltText('Location Verification')).toBeTruthy()
  expect(screen.queryAllByText('GPS Verified')).toHaveLength(badgeCount)
})

it.each([
  ['near the checkpoint', { scanVerified: true, scanDistanceMeters: 12 }, 1],
  ['far from it', { scanVerified: false, scanDistanceMeters: 2000 }, 0],
  ['of a checkpoint whose place is not compared', { scanVerified: true, scanDistanceMeters: null }, 0],
])('calls the place of a scan verified or not: %s', (_, metadata, badgeCount) => {
  const location = { lat: 40, lng: -70, timestamp: Date.now() }
  show({ id: 'e', type: 'SCAN', content: 'Verified Checkpoint: Gate', timestamp: Date.now(), location, metadata })
  expect(screen.getByAltText('Location Verification')).toBeTruthy()
  expect(screen.queryAllByText('GPS Verified')).toHaveLength(badgeCount)
})

function show(entry: LogEntry) {
  const openFiles = { showImages: () => {}, showVideo: () => {} }
  render(
    <ThemeProvider>
      <EntryCard entry={entry} officerName="Ana Ruiz" isDeleting={false} isQueued={false} openFiles={openFiles} />
    </ThemeProvider>,
  )
}
