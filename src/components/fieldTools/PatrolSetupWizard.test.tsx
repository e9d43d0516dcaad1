import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { MINUTE_MS } from '../../config/constants'
import { AuthContext } from '../../providers/AuthProvider'
import { ToastProvider } from '../../providers/ToastProvider'
import type { AuthContextValue } from '../../types/auth'
import type { PatrolLocationCheck } from '../../types/gps'
import type { Site } from '../../types/site'

const map = vi.hoisted(() => ({ report: (_check: object) => {} }))
const refreshData = vi.hoisted(() => vi.fn(async () => {}))
const updateSiteLocation = vi.hoisted(() => vi.fn(async (..._: unknown[]) => {}))
vi.mock('../maps/PatrolMapbox', () => ({
  PatrolMapbox({ onGPSChange }: { onGPSChange: typeof map.report }) {
    map.report = onGPSChange
    return 'Map'
  },
}))
vi.mock('../../providers/DataProvider', () => ({ useData: () => ({ refreshData }) }))
vi.mock('../../services/sites/siteEditing', () => ({ updateSiteLocation }))
const readPatrolSite = vi.hoisted(() => vi.fn())
vi.mock('../../services/patrolSiteService', () => ({ readPatrolSite, keepPatrolSite() {} }))

const { PatrolSetupWizard } = await import('./PatrolSetupWizard')

const SITES = ['Harbor', 'Tower'].map((name) => ({
  ...{ id: name, name, clientName: 'Bayline', address: '', checkpoints: [], patrolScanRequired: true },
  location: { lat: 37.8, lng: -122.3, timestamp: 0 },
})) as unknown as Site[]
const HERE = { lat: 37.8, lng: -122.3, accuracy: 12, timestamp: Date.now() }
const ON_SITE: PatrolLocationCheck = {
  ...{ status: 'locked', location: HERE, accuracy: 12, distanceToSite: 5, isOnSite: true, canStartPatrol: true },
  ...{ needsIndoorOverride: false, siteLocationValid: true, isConfirmedByHand: false },
}

const start = vi.fn(async () => true)
let isWide = true
beforeEach(() => {
  start.mockClear()
  readPatrolSite.mockImplementation(async (_, siteId) => SITES.find(({ id }) => id === siteId))
  vi.spyOn(window, 'matchMedia').mockImplementation(
    (query) =>
      ({
        matches: query.includes('reduced-motion') || (isWide && query.includes('width >=')),
        ...{ addEventListener() {}, removeEventListener() {} },
      }) as unknown as MediaQueryList,
  )
})
afterEach(cleanup)

let show = (_sites: Site[]) => {}
async function open(role = 'GUARD') {
  const auth = { currentUser: { id: 'me', role }, dbConnected: true } as unknown as AuthContextValue
  const draw = (sites: Site[]) => (
    <ToastProvider>
      <AuthContext value={auth}>
        <PatrolSetupWizard sites={sites} onConfirm={start} onCancel={() => {}} />
      </AuthContext>
    </ToastProvider>
  )
  const { rerender } = render(draw(SITES))
  show = (sites) => rerender(draw(sites))
  await screen.findByText('Map')
}
const report = (changes: Partial<PatrolLocationCheck>) => act(() => map.report({ ...ON_SITE, ...changes }))
const press = (name: string | RegExp) => fireEvent.click(screen.getByRole('button', { name }))
async function choose(site: RegExp) {
  fireEvent.click(screen.getByRole('combobox'))
  // Its checkpoints have to be read.
  await act(async () => fireEvent.click(screen.getByRole('option', { name: site })))
}
const isEnabled = (name: string) => !(screen.getByRole('button', { name }) as HTMLButtonElement).disabled

it('starts on the word of the map, after the briefing was read', async () => {
  await open()
  screen.getByText('Acquiring Telemetry...')
  await choose(/^Harbor • N\/A/)
  screen.getByText('Location Verification Required')
  report({})
  press('Synchronize Briefing')
  expect(isEnabled('Authorize Deployment')).toBe(false)
  fireEvent.click(screen.getByRole('checkbox'))
  press('Authorize Deployment')
  const options = { guardLocation: { lat: 37.8, lng: -122.3 }, overrideUsed: false, reason: null }
  expect(start).toHaveBeenCalledExactlyOnceWith(SITES[0], { ...options, distanceToSite: 5, accuracy: 12 })

  // Taken out again half an hour later, the phone does not know yet where it is.
  report({ location: { ...HERE, timestamp: Date.now() - 30 * MINUTE_MS } })
  press('Authorize Deployment')
  expect(start).toHaveBeenLastCalledWith(SITES[0], { ...options, guardLocation: null })
})

it('starts only with the checkpoints, which the list of sites lacks', async () => {
  readPatrolSite.mockRejectedValueOnce(new TypeError('Failed to fetch'))
  await open()
  await choose(/^Harbor/)
  report({})
  expect(isEnabled('Synchronize Briefing')).toBe(false)
  expect(screen.queryByText('Location Verification Required')).toBeNull()
  const whole = { ...SITES[0], checkpoints: [{ id: 'gate', name: 'North gate', instructions: 'Count the seals.' }] }
  readPatrolSite.mockRejectedValueOnce(new TypeError('Failed to fetch')).mockResolvedValueOnce(whole)
  await act(async () => press('Retry'))
  // The network is back, and nobody has to press anything.
  for (const state of ['offline', 'online']) {
    vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(state === 'online')
    await act(async () => void window.dispatchEvent(new Event(state)))
  }
  press('Synchronize Briefing')
  screen.getByText('North gate')
  screen.getByText('Count the seals.')
  fireEvent.click(screen.getByRole('checkbox'))
  press('Authorize Deployment')
  expect(start).toHaveBeenCalledWith(whole, expect.anything())
})

it('has changed checkpoints read anew, and tells on patrol what the office has changed during the briefing', async () => {
  const [harbor] = SITES as [Site]
  const change = async (instructions: string, gateInstructions: string, updatedAt: string) => {
    const checkpoints = [{ id: 'gate', name: 'North gate', instructions: gateInstructions }]
    readPatrolSite.mockResolvedValue({ ...harbor, instructions, checkpoints, updatedAt })
    await act(async () => show([{ ...harbor, updatedAt }]))
  }
  await open()
  await change('Call Owen.', 'Count the seals.', '1')
  await choose(/^Harbor/)
  report({})
  press('Synchronize Briefing')
  await change('Call Nina.', 'Count the seals.', '2')
  fireEvent.click(screen.getByRole('checkbox'))
  expect(isEnabled('Authorize Deployment')).toBe(true)
  await change('Call Nina.', 'Keep out: dog loose.', '3')
  expect(isEnabled('Authorize Deployment')).toBe(false)
  fireEvent.click(screen.getByRole('checkbox'))
  press('Authorize Deployment')
  expect(start).toHaveBeenCalledWith(expect.objectContaining({ news: ['orders', 'checkpoints'] }), expect.anything())
})

it('says what holds a start up: a blocked location, and the card that an administrator has not uploaded', async () => {
  await open()
  expect(screen.queryByText('Cannot Start Patrol')).toBeNull()
  report({ status: 'permission_denied', location: null, accuracy: null, canStartPatrol: false })
  screen.getByText(/^Allow it in the settings/)
  cleanup()
  await open('ADMIN')
  screen.getByText(/^You must upload and verify your Guard Card/)
})

it('lets nobody start from elsewhere, and withdraws what was accepted by hand with another site', async () => {
  await open()
  await choose(/^Harbor/)
  report({ isOnSite: false, distanceToSite: 2345, canStartPatrol: false })
  screen.getByText(/OFF-SITE 2.3km/)
  expect(isEnabled('Synchronize Briefing')).toBe(false)
  expect(screen.queryByText('HERE')).toBeNull()

  report({ isOnSite: false, distanceToSite: 2345, canStartPatrol: false, needsIndoorOverride: true })
  press('HERE')
  screen.getByText('Static Location Confirmed')
  expect(isEnabled('Synchronize Briefing')).toBe(true)
  await choose(/^Tower/)
  expect(isEnabled('Synchronize Briefing')).toBe(false)
  await choose(/^Harbor/)
  expect(isEnabled('Synchronize Briefing')).toBe(false)
})

const LOST = { status: 'timeout', canStartPatrol: false, needsIndoorOverride: true } as const
it.each([
  [{ ...LOST, accuracy: 650 }, 'Override', 'WEAK_GPS'],
  [{ ...LOST, accuracy: 500 }, 'Override', 'WEAK_GPS'],
  [{ ...LOST, accuracy: 499 }, 'Override', 'INDOOR'],
  [{ isOnSite: false, distanceToSite: 900, needsIndoorOverride: true, canStartPatrol: false }, 'HERE', 'OFF_SITE'],
  [{ needsIndoorOverride: true }, null, null],
  [{ isConfirmedByHand: true }, null, null],
] as const)('records an override for %j', async (check, button, reason) => {
  await open()
  await choose(/^Harbor/)
  report(check)
  if (button) press(button)
  press('Synchronize Briefing')
  fireEvent.click(screen.getByRole('checkbox'))
  press('Authorize Deployment')
  expect(start).toHaveBeenCalledWith(SITES[0], expect.objectContaining({ overrideUsed: true, reason }))
})

it.each([
  ['ADMIN', 50, 1300, true],
  ['ADMIN', 51, 1300, false],
  ['GUARD', 50, 1300, false],
])('lets %s with ±%d m at %d m move the site: %s', async (role, accuracy, distanceToSite, isOffered) => {
  await open(role)
  await choose(/^Harbor/)
  report({ accuracy, distanceToSite, isOnSite: false, canStartPatrol: false })
  expect(screen.queryByRole('button', { name: 'FIX' }) !== null).toBe(isOffered)
  if (!isOffered) return
  press('FIX')
  await act(async () => press('Move Site'))
  expect(updateSiteLocation).toHaveBeenCalledWith('Harbor', expect.objectContaining({ lat: 37.8 }), 'me')
  expect(refreshData).toHaveBeenCalled()
  screen.getByLabelText('Site moved')
  expect(screen.queryByRole('button', { name: 'FIX' })).toBeNull()
})

it('leads through the same steps in a sheet on phones', async () => {
  isWide = false
  await open()
  screen.getByText('2 sites available')
  await choose(/^Harbor/)
  report({})
  press('Continue to Briefing')
  screen.getByText('0 checkpoints • Bayline')
  fireEvent.click(screen.getByRole('checkbox'))
  press('Back to site selection')
  await choose(/^Tower/)
  report({})
  press('Continue to Briefing')
  // Its orders are others.
  expect(isEnabled('Authorize Deployment')).toBe(false)
  fireEvent.click(screen.getByRole('checkbox'))
  press('Authorize Deployment')
  expect(start).toHaveBeenCalledOnce()
})
