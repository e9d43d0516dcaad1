/*
 * Renders the incident view with its data hook mocked and checks the sentence shown by an empty
 * Pending tab. The only incident is already reviewed, so that tab has no rows although the list
 * itself is not empty.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { DAY_MS } from '../../config/constants'
import { ThemeProvider } from '../../providers/ThemeProvider'
import type { User } from '../../types/user'
import { toIncidentRecord } from '../../utils/incidents'
import { IncidentLogView } from './IncidentLogView'
import { useIncidentFilters } from './incidents/useIncidentFilters'
import { useIncidentLog } from './incidents/useIncidentLog'

vi.mock('./incidents/useIncidentLog')
afterEach(cleanup)

test('says of which days no incident waits for a review', () => {
  const row = { id: 'a', content: 'Smoke', location_lat: null, location_lng: null, metadata: { reviewed: true } }
  const incidents = [toIncidentRecord({ ...row, timestamp: new Date(Date.now() - DAY_MS).toISOString() }, {})]
  // The real filter hook runs inside the mock, so its default date range reaches the text.
  // foundCount equals the one incident given, so the list counts as whole and no further page is
  // asked for.
  vi.mocked(useIncidentLog).mockImplementation(
    () =>
      ({
        log: { status: 'loaded', data: { syncedAt: 0 } },
        incidents,
        foundCount: 1,
        filters: useIncidentFilters(),
        linked: {},
        officers: [],
      }) as unknown as ReturnType<typeof useIncidentLog>,
  )
  render(<IncidentLogView user={{} as User} sites={[]} />, { wrapper: ThemeProvider })
  // The tabs are drawn only while at least one incident is loaded; without the reviewed record
  // there would be nothing to click.
  fireEvent.click(screen.getByRole('tab', { name: /Pending/ }))
  expect(screen.queryByText(/^No pending incidents in the last 30 days\./)).not.toBeNull()
})
