import { cleanup, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { CommandMetrics } from './CommandMetrics'
import { EMPTY_SNAPSHOT } from './commandCenterSnapshot'

vi.mock('../../../providers/DataProvider', () => ({ useData: () => ({ users: [], loadingState: 'success' }) }))

afterEach(() => {
  cleanup()
  localStorage.clear()
})

const HOUR_MS = 3_600_000
const now = Date.now()

it.each([
  ['a silent phone', { type: 'GUARD_UNRESPONSIVE' }, 'ATTENTION'],
  ['one whose card was closed for an hour', { type: 'GUARD_UNRESPONSIVE', hiddenUntil: now + HOUR_MS }, 'ATTENTION'],
  ['an open call for help, the incident of which is older or has not come', { type: 'EMERGENCY' }, 'ATTENTION'],
  ['an answered one', { type: 'EMERGENCY', read: true, status: 'acknowledged' }, 'ALL CLEAR'],
])('%s: %j reads %s', (_, alert, note) => {
  const stored = { id: '1', details: 'Ann at Mill', officer_id: 'ann', read: false, timestamp: now - HOUR_MS, ...alert }
  localStorage.setItem('tq_admin_alerts', JSON.stringify([stored]))
  render(<CommandMetrics snapshot={EMPTY_SNAPSHOT} siteCount={1} isLive now={now} onNavigateToTab={() => {}} />)
  expect(screen.getByText(note)).toBeDefined()
})
