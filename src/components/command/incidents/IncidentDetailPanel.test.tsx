import { render, screen } from '@testing-library/react'
import { expect, it } from 'vitest'
import { toIncidentRecord } from '../../../utils/incidents'
import { IncidentDetailPanel } from './IncidentDetailPanel'

it('says when an incident from a phone without a network came in', () => {
  const row = { id: 'a', content: 'Smoke', metadata: null, location_lat: null, location_lng: null }
  const times = { timestamp: '2026-03-05T15:07:00Z', created_at: '2026-03-05T15:52:00Z' }
  const incident = toIncidentRecord({ ...row, ...times }, {})
  render(<IncidentDetailPanel incident={incident} theme="dark" reviewLoading={false} />)
  expect(screen.getByText(/^arrived \d+:52/)).toBeTruthy()
})
