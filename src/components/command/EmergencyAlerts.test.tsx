import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { MemoryRouter, useLocation } from 'react-router'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { ToastProvider } from '../../providers/ToastProvider'
import { EmergencyAlerts } from './EmergencyAlerts'

const startTone = vi.fn()
const LIST = 'tq_admin_alerts'

beforeEach(() => {
  const frequency = { setValueAtTime() {}, exponentialRampToValueAtTime() {} }
  const node = { connect: (next: unknown) => next, gain: {}, frequency, start: startTone, stop() {} }
  class SilentAudio {
    createGain = () => node
    createOscillator = () => node
    close() {}
  }
  vi.stubGlobal('AudioContext', SilentAudio)
})
afterEach(() => {
  cleanup()
  localStorage.clear()
  startTone.mockClear()
})

const alert = (id: string, type: string, details: string, more = {}) => ({ id, type, details, read: false, ...more })
const store = (...alerts: object[]) => localStorage.setItem(LIST, JSON.stringify(alerts))
const read = () => JSON.parse(localStorage.getItem(LIST) ?? 'null')

function Address() {
  const { pathname, search, hash } = useLocation()
  return <output>{pathname + search + hash}</output>
}
const open = () =>
  render(
    <MemoryRouter>
      <ToastProvider>
        <EmergencyAlerts switchTab={() => {}} />
        <Address />
      </ToastProvider>
    </MemoryRouter>,
  )

it('shows a card for each unanswered call for help until it is acknowledged', async () => {
  store(
    alert('1', 'EMERGENCY', 'Officer 12 at North Gate'),
    alert('2', 'EMERGENCY', 'Officer 7', { metadata: { phone: '555' } }),
    alert('3', 'EMERGENCY', 'Officer 9', { read: true }),
    alert('4', 'EMERGENCY', 'Officer 10', { status: 'acknowledged' }),
  )
  open()
  expect(screen.getAllByRole('alertdialog').map((card) => card.getAttribute('aria-label'))).toEqual([
    'Emergency SOS from Officer 12',
    'Emergency SOS from Officer 7',
  ])
  expect(screen.getAllByRole('link', { name: 'Call officer' }).map((link) => link.getAttribute('href'))).toEqual([
    'tel:',
    'tel:555',
  ])
  expect(startTone).toHaveBeenCalled()

  fireEvent.click(screen.getByRole('button', { name: 'Close alert' }))
  expect(read()[0].read).toBe(false)
  for (const button of screen.getAllByRole('button', { name: 'Acknowledge emergency alert' })) fireEvent.click(button)
  expect(read()[0]).toMatchObject({ read: true, status: 'acknowledged' })
  await waitFor(() => expect(screen.queryByRole('alertdialog')).toBeNull())
})

it('pops up the newest unread alert, one for an incident with two, and leads only into the app', () => {
  store(
    alert('1', 'FIRE', 'Smoke', { metadata: { incidentId: 'a' } }),
    alert('2', 'EMERGENCY', 'Ann at Mill: Smoke', {
      status: 'acknowledged',
      read: true,
      metadata: { incidentId: 'a' },
    }),
    alert('3', 'MISSED_SCAN', 'Gate 2', { metadata: { actionUrl: 'https://elsewhere.test/dashboard' } }),
  )
  open()
  const popUp = () => screen.getByRole('alert')
  expect(popUp().textContent).toContain('MISSED_SCAN ALERTGate 2Email sent to Admin.')
  expect(screen.queryByRole('button', { name: 'View details' })).toBeNull()

  store(alert('5', 'LOCATION_MISMATCH', 'Away', { metadata: { incidentId: 'b' } }), ...read())
  act(() => void window.dispatchEvent(new Event('tq_alert_update')))
  expect(screen.queryByText('Email sent to Admin.')?.closest('[role="alert"]')?.textContent).not.toContain('Away')
  fireEvent.click(screen.getByRole('button', { name: 'View details' }))
  expect(screen.getByRole('status').textContent).toBe('/dashboard?incident=b#/incidents')
})

it('gives up an unreadable list', () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  localStorage.setItem(LIST, '{')
  open()
  expect(screen.queryByRole('alert')).toBeNull()
  expect(localStorage.getItem(LIST)).toBeNull()
})
