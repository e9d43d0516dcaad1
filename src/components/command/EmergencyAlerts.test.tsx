import { act, cleanup, fireEvent, render, screen, waitFor, within } from '@testing-library/react'
import { MemoryRouter, useLocation } from 'react-router'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { ToastProvider } from '../../providers/ToastProvider'
import { playAttentionTone } from '../../services/haptics'
import { UserRole } from '../../types/user'
import { Dialog } from '../ui/Dialog'
import { AlertPopUp } from './AlertPopUp'
import { EmergencyAlerts } from './EmergencyAlerts'

vi.mock('../../services/haptics')

const startTone = vi.fn()
let audioState = 'running'
const LIST = 'tq_admin_alerts'
const ADMIN = { id: 'ada', name: 'Ada', role: UserRole.ADMIN, organizationId: 'agency' }
const UNMAILED = { ...ADMIN, id: 'cleo', settings: { emailNotifications: false } }

beforeEach(() => {
  const frequency = { setValueAtTime() {}, exponentialRampToValueAtTime() {} }
  const node = { connect: (next: unknown) => next, gain: {}, frequency, start: startTone, stop() {}, disconnect() {} }
  class SilentAudio {
    get state() {
      return audioState
    }
    resume() {}
    createGain = () => node
    createOscillator = () => node
  }
  vi.stubGlobal('AudioContext', SilentAudio)
})
afterEach(() => {
  cleanup()
  localStorage.clear()
  startTone.mockClear()
  vi.mocked(playAttentionTone).mockClear()
  audioState = 'running'
  vi.useRealTimers()
  vi.restoreAllMocks()
})

const alert = (id: string, type: string, details: string, more = {}) => ({
  ...{ id, type, details, read: false, timestamp: Date.now() },
  ...more,
})
const store = (...alerts: object[]) => localStorage.setItem(LIST, JSON.stringify(alerts))
const read = () => JSON.parse(localStorage.getItem(LIST) ?? 'null')
/** What leaves the screen is gone a moment later. */
const follow = (event: () => unknown) => act(async () => void event())
const receive = (...alerts: object[]) => {
  store(...alerts, ...read())
  return follow(() => window.dispatchEvent(new Event('tq_alert_update')))
}

function Address() {
  const { pathname, search, hash } = useLocation()
  return <output>{pathname + search + hash}</output>
}
const open = ({ isOnPatrol = false, openDashboard = () => {} } = {}) =>
  render(
    <MemoryRouter>
      <ToastProvider>
        <EmergencyAlerts user={ADMIN} isOnPatrol={isOnPatrol} isInField={isOnPatrol} openDashboard={openDashboard} />
        {!isOnPatrol && <AlertPopUp user={ADMIN} people={[ADMIN, UNMAILED]} />}
        <Address />
      </ToastProvider>
    </MemoryRouter>,
  )
const listCards = () => screen.queryAllByRole('alertdialog').map((card) => card.getAttribute('aria-label'))
const answerButton = () => screen.getAllByRole('button', { name: 'Acknowledge emergency alert' })[0] as HTMLElement
const popUps = () =>
  screen.queryAllByRole('button', { name: 'Close alert' }).map((close) => close.closest('[role="alert"]')?.textContent)
const popUp = () => popUps().join()
/** After the time that it takes to read what has just moved there. */
async function press(button?: HTMLElement) {
  await follow(() => vi.advanceTimersByTime(1500))
  await follow(() => button && fireEvent.click(button))
}

it('shows a card for each unanswered call for help until it is acknowledged', async () => {
  store(
    alert('1', 'EMERGENCY', 'Officer 12 at North Gate'),
    alert('2', 'EMERGENCY', 'Officer 7', { metadata: { phone: '555' }, timestamp: Date.now() - 90_000_000 }),
    alert('3', 'EMERGENCY', 'Officer 9', { read: true }),
    alert('4', 'EMERGENCY', 'Officer 10', { status: 'acknowledged' }),
    alert('5', 'EMERGENCY', 'Officer 11', { organization_id: 'another agency' }),
  )
  open()
  expect(listCards()).toEqual(['Emergency SOS from Officer 12', 'Emergency SOS from Officer 7'])
  expect(screen.getByRole('link', { name: 'Call officer' }).getAttribute('href')).toBe('tel:555')
  expect(screen.getByText('No number stored')).toBeDefined()
  expect(screen.getByText(/· 1d ago$/)).toBeDefined()
  expect(startTone).toHaveBeenCalled()

  await waitFor(() => expect(answerButton().getAttribute('aria-disabled')).toBe('false'), { timeout: 3000 })
  for (const button of screen.getAllByRole('button', { name: 'Acknowledge emergency alert' })) fireEvent.click(button)
  expect(read()[0]).toMatchObject({ read: true, status: 'acknowledged' })
  await waitFor(() => expect(listCards()).toEqual([]))
})

it('takes no answer to a call that has just slid under the hand', async () => {
  vi.useFakeTimers()
  store(alert('1', 'EMERGENCY', 'Ben at the gate'), alert('2', 'EMERGENCY', 'Cleo at the mill'))
  open()
  await follow(() => vi.advanceTimersByTime(1500))
  await follow(() => fireEvent.click(answerButton()))
  await follow(() => vi.advanceTimersByTime(1000))
  expect(listCards()).toEqual(['Emergency SOS from Cleo'])
  await follow(() => fireEvent.click(answerButton()))
  expect(listCards()).toHaveLength(1)
  await follow(() => vi.advanceTimersByTime(500))
  await follow(() => fireEvent.click(answerButton()))
  await follow(() => vi.advanceTimersByTime(1000))
  expect(listCards()).toEqual([])
})

it('sounds the siren again and again until somebody answers, but once on patrol', async () => {
  vi.useFakeTimers()
  store(alert('1', 'EMERGENCY', 'Ben at the gate'))
  const { unmount } = open()
  await follow(() => vi.advanceTimersByTime(30_000))
  expect(startTone).toHaveBeenCalledTimes(3)
  await follow(() => fireEvent.click(answerButton()))
  await follow(() => vi.advanceTimersByTime(30_000))
  expect(startTone).toHaveBeenCalledTimes(3)
  unmount()

  store(alert('2', 'EMERGENCY', 'Ben at the gate'))
  open({ isOnPatrol: true })
  await follow(() => vi.advanceTimersByTime(30_000))
  expect(startTone).toHaveBeenCalledTimes(4)
})

it('tells an administrator on patrol, without a sound, what waits for somebody', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  const silent = (name: string) => alert(name, 'GUARD_UNRESPONSIVE', `${name}: phone silent`, { officer_id: name })
  const notes = () => screen.queryAllByText(/phone silent/).map((note) => note.textContent)
  store(silent('Ben'), alert('1', 'FIRE', 'Smoke'), alert('0', 'FIRE', 'Ash', { timestamp: Date.now() - 5e7 }))
  open({ isOnPatrol: true })
  await receive(silent('Cleo'))
  expect(notes()).toEqual(['Cleo: phone silent\nBen: phone silent\nSmoke'])
  await receive(alert('2', 'GUARD_HEARD_AGAIN', 'Cleo', { officer_id: 'Cleo', timestamp: Date.now() + 1 }))
  expect(notes()).toEqual(['Ben: phone silent\nSmoke'])
  await follow(() => fireEvent.click(screen.getByRole('button', { name: 'Dismiss' })))
  expect(notes()).toEqual([])
  await follow(() => vi.advanceTimersByTime(3_600_000))
  expect(notes()).toEqual(['Ben: phone silent\nSmoke'])
  expect([startTone, playAttentionTone].map((tone) => vi.mocked(tone).mock.calls.length)).toEqual([0, 0])
})

it('says before the first call that a page which nobody has touched since its start is silent', async () => {
  vi.useFakeTimers()
  audioState = 'suspended'
  open()
  const hint = () => screen.queryByRole('button', { name: 'Tap here to hear calls for help' })
  await follow(() => vi.advanceTimersByTime(59_000))
  expect(hint()).toBeNull()
  await follow(() => vi.advanceTimersByTime(2000))
  await follow(() => fireEvent.click(hint() as HTMLElement))
  expect([hint(), startTone.mock.calls.length]).toEqual([null, 1])
})

it('hears calls behind other pages, where browsers let a page sleep that holds no lock', async () => {
  const held = new Set<string>()
  const request = async (name: string, _: object, work: () => Promise<void>) => {
    held.add(name)
    await work()
    held.delete(name)
  }
  Object.defineProperty(navigator, 'locks', { value: { request }, configurable: true })
  const { unmount } = open()
  expect(held.size).toBe(1)
  unmount()
  await vi.waitFor(() => expect(held.size).toBe(0))
  Reflect.deleteProperty(navigator, 'locks')
})

it.each([
  ['EMERGENCY', 'Ben is on it'],
  ['FIRE', 'Ben has reviewed it'],
])('names the colleague who was first to answer %s', async (type, words) => {
  store(alert('1', type, 'Officer 12 at North Gate', { metadata: { incidentId: 'a' } }))
  open()
  store({ ...read()[0], read: true, status: 'acknowledged', answer: { userId: 'ben', name: 'Ben', time: Date.now() } })
  act(() => void window.dispatchEvent(new Event('tq_alert_update')))
  await waitFor(() => expect(listCards()).toEqual([]))
  expect(screen.getByText(words)).toBeDefined()
})

it('keeps the answers of an hour in one note', async () => {
  store(alert('1', 'EMERGENCY', 'Officer 12'), alert('2', 'EMERGENCY', 'Officer 14'))
  open()
  for (const [place, name] of ['Ben', 'Cleo'].entries()) {
    const answer = { userId: name, name, time: Date.now() }
    store(...read().map((call: object, own: number) => (own === place ? { ...call, read: true, answer } : call)))
    await follow(() => window.dispatchEvent(new Event('tq_alert_update')))
  }
  const note = screen.getByText('Cleo is on it').parentElement?.textContent
  expect([note, screen.queryByText('Ben is on it')]).toEqual([
    expect.stringMatching(/Officer 14\nBen, .*: Officer 12$/),
    null,
  ])
})

it('shows an administrator on patrol the calls of others alone, and leads to them once they can have been read', async () => {
  vi.useFakeTimers()
  store(
    alert('1', 'EMERGENCY', 'Ada at the gate', { officer_id: ADMIN.id }),
    alert('2', 'EMERGENCY', 'Ben at the gate', { officer_id: 'ben', metadata: { incidentId: 'b' } }),
  )
  const openDashboard = vi.fn()
  open({ isOnPatrol: true, openDashboard })
  expect(listCards()).toEqual(['Emergency SOS from Ben'])
  fireEvent.click(screen.getByRole('button', { name: 'View incident' }))
  expect(openDashboard).not.toHaveBeenCalled()
  await follow(() => vi.advanceTimersByTime(1500))
  fireEvent.click(screen.getByRole('button', { name: 'View incident' }))
  expect(openDashboard).toHaveBeenCalled()
  expect(screen.getByRole('status').textContent).toBe('/dashboard?incident=b#/incidents')
})

it('sounds the siren for a new call alone, not for routine alerts, answers or the own call on patrol', async () => {
  store(alert('1', 'EMERGENCY', 'Ben at the gate'), alert('2', 'EMERGENCY', 'Cleo at the mill'))
  open({ isOnPatrol: true })
  expect(startTone).toHaveBeenCalledTimes(1)
  await receive(alert('3', 'EMERGENCY', 'Ada at the gate', { officer_id: ADMIN.id }))
  await receive(alert('5', 'MISSED_SCAN', 'Gate 2'))
  store(...read().map((call: object, place: number) => (place === 2 ? { ...call, read: true } : call)))
  await follow(() => window.dispatchEvent(new Event('tq_alert_update')))
  expect(listCards()).toEqual(['Emergency SOS from Cleo'])
  expect(startTone).toHaveBeenCalledTimes(1)
  await receive(alert('4', 'EMERGENCY', 'Dan at the dock'))
  expect(startTone, 'beside an open call of the own').toHaveBeenCalledTimes(1)
  store(...read().map((call: { id: string }) => (call.id === '3' ? { ...call, read: true } : call)))
  await receive(alert('6', 'EMERGENCY', 'Eve at the dock'))
  expect(startTone).toHaveBeenCalledTimes(2)
  const hoursAgo = Date.now() - 2 * 3_600_000
  store(alert('7', 'EMERGENCY', 'Ada at the gate', { officer_id: ADMIN.id, timestamp: hoursAgo }), ...read())
  await receive(alert('8', 'EMERGENCY', 'Fay at the dock'))
  expect(startTone, 'hours after an own call that nobody answers').toHaveBeenCalledTimes(3)
})

it('tells of a missed round once for each officer', async () => {
  vi.useFakeTimers()
  store(
    alert('1', 'MISSED_SCAN', 'Ann missed the gate', { officer_id: 'ann' }),
    alert('2', 'MISSED_SCAN', 'Ben missed the dock', { officer_id: 'ben' }),
    alert('3', 'MISSED_SCAN', 'Ann missed the mill', { officer_id: 'ann' }),
  )
  open()
  expect(popUp()).toMatch(/Ann missed the gate.*\+1 more/)
  await follow(() => vi.advanceTimersByTime(8000))
  expect(popUp()).toMatch(/^(?!.*more).*Ben missed the dock/)
  await follow(() => vi.advanceTimersByTime(8000))
  expect(popUp()).toBe('')
})

it('hides neither a silent phone behind incidents nor a new incident behind others, until the phone is heard', async () => {
  vi.useFakeTimers()
  store(alert('1', 'PROPERTY', 'Truck leaks fuel'))
  open()
  await receive(alert('2', 'GUARD_UNRESPONSIVE', 'Olga: phone silent', { officer_id: 'olga' }))
  expect(popUps()).toEqual([expect.stringContaining('Truck'), expect.stringContaining('Olga')])
  await receive(alert('3', 'FIRE', 'Smoke'))
  expect(popUps()).toEqual([expect.stringMatching(/Smoke.*\+1 more/), expect.stringContaining('Olga')])
  await follow(() => vi.advanceTimersByTime(1000))
  await receive(alert('4', 'GUARD_HEARD_AGAIN', 'Olga: phone heard again.', { officer_id: 'olga' }))
  expect(popUps()).toEqual([expect.stringContaining('heard again'), expect.stringMatching(/Smoke.*\+1 more/)])
  await follow(() => vi.advanceTimersByTime(8000))
  expect(popUps()).toEqual([expect.stringMatching(/Smoke.*\+1 more/)])
  // Rung up at home, where the phone is not.
  const metadata = { actionUrl: '/dashboard?guard=ben', phone: '555' }
  await receive(alert('5', 'GUARD_UNRESPONSIVE', 'Ben at Mill: phone silent', { officer_id: 'ben', metadata }))
  expect(screen.getByRole('link', { name: 'Call officer' }).getAttribute('href')).toBe('tel:555')
  await press(screen.getByRole('button', { name: 'View details' }))
  await press(screen.getByRole('button', { name: 'Ben is safe' }))
  const dialog = within(screen.getByRole('dialog', { name: 'Is Ben safe?' }))
  await follow(() => fireEvent.click(dialog.getByRole('button', { name: 'Confirm' })))
  expect(read()[0]).toMatchObject({ id: '5', status: 'acknowledged' })
  await act(() => vi.advanceTimersByTimeAsync(1000))
  expect(popUps()).toEqual([expect.stringMatching(/Smoke.*\+1 more/)])
})

it('tells that a colleague has found an officer, but not of one whose phone is silent again', async () => {
  const first = { officer_id: 'ann', timestamp: Date.now() - 9_000_000 }
  const silence = alert('1', 'GUARD_UNRESPONSIVE', 'Ann at Mill', first)
  const answer = { userId: 'ben', name: 'Ben', time: Date.now() - 8_000_000 }
  const countNotices = async (...later: object[]) => {
    store(silence)
    open()
    store(...later, { ...silence, read: true, status: 'acknowledged', answer })
    await follow(() => window.dispatchEvent(new Event('tq_alert_update')))
    const { length } = screen.queryAllByText('Ann is safe', { ignore: 'button, button *' })
    cleanup()
    return length
  }
  expect(await countNotices(alert('2', 'GUARD_UNRESPONSIVE', 'Ann at Mill', { officer_id: 'ann' }))).toBe(0)
  expect(await countNotices()).toBe(1)
})

it('names every silent phone at once, and turns from one severe incident to the next without putting any away', async () => {
  vi.useFakeTimers()
  store(
    alert('1', 'GUARD_UNRESPONSIVE', 'Ines at Clinic: phone silent', { officer_id: 'ines' }),
    alert('2', 'GUARD_UNRESPONSIVE', 'Kofi at Pier: phone silent', { officer_id: 'kofi' }),
    alert('6', 'GUARD_UNRESPONSIVE', 'Ann: silent since a call', { officer_id: 'ann', metadata: { hasCalled: true } }),
    alert('3', 'PROPERTY', 'Fence down'),
    alert('4', 'PROPERTY', 'Water in the transformer room'),
  )
  open()
  const expectPopUps = (...texts: string[]) =>
    expect(popUps()).toEqual(texts.map((text) => expect.stringContaining(text)))
  const turn = async () => {
    await press(screen.getByRole('button', { name: '+1 more' }))
    await follow(() => vi.advanceTimersByTime(1000))
  }
  expectPopUps('Fence', 'Ann', 'Ines', 'Kofi')
  await turn()
  expectPopUps('Water', 'Ann', 'Ines', 'Kofi')
  await turn()
  expectPopUps('Fence', 'Ann', 'Ines', 'Kofi')
  await turn()
  expect(playAttentionTone).toHaveBeenCalledTimes(1)
  await receive(alert('5', 'FIRE', 'Smoke'))
  expect(playAttentionTone).toHaveBeenCalledTimes(2)
  const [, , closeInes] = screen.getAllByRole('button', { name: 'Close alert' })
  await press(closeInes)
  // The second press of a double one meets the card that has moved up.
  await follow(() => fireEvent.click(screen.getAllByRole('button', { name: 'Close alert' })[2] as HTMLElement))
  await follow(() => vi.advanceTimersByTime(1000))
  expectPopUps('Smoke', 'Ann', 'Kofi')
  const hidden = read().filter((stored: { hiddenUntil?: number }) => stored.hiddenUntil)
  expect(hidden.map(({ id }: { id: string }) => id)).toEqual(['1'])
  await follow(() => vi.advanceTimersByTime(3_600_000))
  expectPopUps('Smoke', 'Ann', 'Ines', 'Kofi')
  expect(playAttentionTone, 'for Ines again').toHaveBeenCalledTimes(3)
})

it('closes no alert with a press that was meant for the form in which it has just come in', async () => {
  vi.useFakeTimers()
  // Nothing has a size here.
  vi.spyOn(Element.prototype, 'getClientRects').mockReturnValue({ length: 1 } as DOMRectList)
  store(alert('1', 'GUARD_UNRESPONSIVE', 'Ines at Clinic: phone silent', { officer_id: 'ines' }))
  open()
  await follow(() => render(<Dialog isForm title="New Site" onClose={() => {}} />))
  const close = () =>
    follow(() => fireEvent.click(within(screen.getByRole('dialog')).getByRole('button', { name: 'Close alert' })))
  await close()
  expect(read()[0]).not.toHaveProperty('hiddenUntil')
  await follow(() => vi.advanceTimersByTime(1500))
  await close()
  expect(read()[0]).toHaveProperty('hiddenUntil')
})

it('pops up each lesser alert once, severe incidents until they are seen, and hides none behind another', async () => {
  vi.useFakeTimers()
  store(
    alert('1', 'MISSED_SCAN', 'Gate 2', { metadata: { actionUrl: 'https://elsewhere.test/dashboard' } }),
    alert('2', 'MISSED_SCAN', 'Gate 1', { timestamp: Date.now() - 3_700_000 }),
  )
  open()
  expect(popUp()).toContain('MISSED_SCAN ALERT')
  expect(popUp()).toContain('Gate 2')
  expect(screen.queryByRole('button', { name: 'View details' })).toBeNull()

  const occurredAt = Date.now() - 3_600_000
  await receive(alert('3', 'FIRE', 'Ben at Mill: Smoke', { metadata: { incidentId: 'b' }, occurredAt }))
  await receive(alert('4', 'MISSED_SCAN', 'Gate 3'))
  await receive(alert('5', 'SECURITY', 'Ada at Mill: Fence cut', { officer_id: ADMIN.id }))
  // Nobody is in the office for hours.
  await follow(() => vi.advanceTimersByTime(8_000_000))
  await receive(alert('6', 'MISSED_SCAN', 'Gate 4'))
  expect(popUps()).toEqual([
    expect.stringContaining('Gate 4'),
    expect.stringMatching(/^(?!.*Email sent).*Fence cut.*\+1 more/),
  ])
  const [, closeIncident] = screen.getAllByRole('button', { name: 'Close alert' })
  await press(closeIncident)

  expect(popUps()[1]).toMatch(/^(?!.*more).*Smoke.* · arrived .*Email sent/)
  await press(screen.getByRole('button', { name: 'View details' }))
  expect(screen.getByRole('status').textContent).toBe('/dashboard?incident=b#/incidents')
  expect(popUp()).toContain('Gate 4')
  await follow(() => vi.advanceTimersByTime(8000))
  expect(popUp()).toBe('')
})

it('gives up an unreadable list', () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  localStorage.setItem(LIST, '{')
  open()
  expect(screen.queryByRole('alert')).toBeNull()
  expect(localStorage.getItem(LIST)).toBeNull()
})
