import { cleanup, render, screen } from '@testing-library/react'
import type { ReactNode } from 'react'
import { afterEach, expect, test } from 'vitest'
import { toIncidentRecord } from '../../../utils/incidents'
import { gatherShiftFacts } from '../../../utils/reports/shiftFacts'
import { IncidentsSection } from '../../reports/IncidentsSection'
import { EntryMedia } from '../../timeline/EntryMedia'
import { IncidentDetailPanel } from './IncidentDetailPanel'

afterEach(cleanup)

type Metadata = {
  photos: string[]
  isUploadPending?: boolean
}
const entry = { id: 'a', type: 'INCIDENT' as const, content: 'Smoke' }
const noShift = { shiftStartTime: 0, shiftEndTime: 2, checkpoints: [], locationPingCount: 0 }

const SCREENS: Record<string, (metadata: Metadata) => ReactNode> = {
  'incident log': (metadata) => {
    const row = { ...entry, metadata, timestamp: '2026-03-05T15:07:00Z', location_lat: null, location_lng: null }
    return <IncidentDetailPanel incident={toIncidentRecord(row, {})} theme="dark" reviewLoading={false} />
  },
  report: (metadata) => {
    const { incidents } = gatherShiftFacts({ ...noShift, entries: [{ ...entry, metadata, timestamp: 1 }] })
    return <IncidentsSection incidents={incidents} />
  },
  timeline: (metadata) => (
    <EntryMedia
      entry={{ ...entry, metadata, timestamp: 1 }}
      openFiles={{ showImages: () => {}, showVideo: () => {} }}
    />
  ),
}

test.each(Object.entries(SCREENS))('the %s says that photos are still on the phone', (_, draw) => {
  const isTold = () => screen.queryByText("Some files are still on the officer's phone.") !== null
  const { rerender } = render(draw({ photos: [], isUploadPending: true }))
  expect(isTold()).toBe(true)
  rerender(draw({ photos: ['1.jpg'], isUploadPending: true }))
  expect(isTold()).toBe(true)
  rerender(draw({ photos: ['1.jpg', '2.jpg'] }))
  expect(isTold()).toBe(false)
})
