import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterAll, afterEach, beforeEach, expect, it, vi } from 'vitest'
import { ToastProvider } from '../../providers/ToastProvider'
import { interceptRequests, signIn } from '../../testing/backend'
import { Phone } from '../../testing/phone'
import type { Checkpoint } from '../../types/site'
import { buildCheckpointNdefRecord } from '../../utils/ndef'

await signIn('officer')
const phone = new Phone()
const { UnifiedScannerModal } = await import('./UnifiedScannerModal')

const GATE = { lat: 34, lng: -118, timestamp: 1 }
const METRE_NORTH = 1 / 111_195
/** The phone's next position lies so many metres north of the gate. */
function stand(metres: number, accuracy: number) {
  const coords = { latitude: GATE.lat + metres * METRE_NORTH, longitude: GATE.lng, accuracy }
  phone.answer('Geolocation.checkPermissions', { location: 'granted', coarseLocation: 'granted' })
  phone.answer('Geolocation.getCurrentPosition', { coords, timestamp: Date.now() })
}
const finish = vi.fn(async (..._: unknown[]) => {})
const close = vi.fn()

beforeEach(() => {
  finish.mockClear()
  close.mockClear()
  phone.answer('CapacitorNfc.getStatus', { status: 'NFC_OK' })
  phone.answer('Geolocation.checkPermissions', { location: 'denied', coarseLocation: 'denied' })
  phone.answer('Geolocation.requestPermissions', { location: 'denied', coarseLocation: 'denied' })
})
afterEach(cleanup)
afterAll(() => phone.leave())

function open(checkpoints: Checkpoint[]) {
  const scanner = { isOpen: true, onClose: close, onScanComplete: finish, checkpoints }
  render(
    <ToastProvider>
      <UnifiedScannerModal {...scanner} />
    </ToastProvider>,
  )
}
const press = (name: string | RegExp) => fireEvent.click(screen.getByRole('button', { name }))

let touchCount = 0
async function touchTag(id: string, uid = [4, 0xa2, 0x1b]) {
  touchCount++
  await waitFor(() => expect(phone.listCalls('CapacitorNfc.startScanning')).toHaveLength(touchCount))
  phone.emit('nfcEvent', { type: 'ndef', tag: { id: uid, ndefMessage: [buildCheckpointNdefRecord(id)] } })
}

it('accepts a tag read far away with a warning, and tells of a copied one', async () => {
  interceptRequests(({ url }) =>
    url.pathname.endsWith('/validate-position') ? Response.json({ valid: false }) : undefined,
  )
  const tag: Checkpoint = { id: 'dock', name: 'Dock', type: 'NFC', gpsVerificationEnabled: true, location: GATE }
  stand(900, 5)
  open([{ ...tag, nfcTagUid: '04:a2:1b' }])
  await touchTag('elsewhere')
  await screen.findByText('This NFC tag is not assigned to your current site.')
  press('Retry Scan')
  await touchTag('dock', [1, 2, 3])
  await screen.findByText('Tag UID mismatch detected. Possible cloned tag.')
  stand(200, 5)
  press('Retry')
  await touchTag('dock')
  await screen.findByText('Tag UID: 04A21B')
  await screen.findByText(/200m away/)
  expect(screen.queryByText(/mismatch/)).toBeNull()
  press('Confirm Scan')
  await waitFor(() => expect(close).toHaveBeenCalled())
  expect(finish).toHaveBeenCalledExactlyOnceWith(
    'dock',
    expect.objectContaining({
      ...{ verified: true, withinRange: false },
      message: 'Position validation warning (untrusted location) — scan allowed',
    }),
    expect.objectContaining({ scanMethod: 'NFC', nfcTagUid: '04A21B', nfcUidVerified: true }),
    expect.objectContaining({ lat: GATE.lat + 200 * METRE_NORTH, accuracy: 5 }),
  )
})

it.each([
  [120, 80, 'In Range', 'Scan verified - poor GPS accuracy (+/-80m)', true],
  [120, 60, 'Outside Radius', 'Too far from checkpoint - 120m away (max 50m)', false],
])('grades a GPS checkpoint %d m away by a fix of ±%d m: %s', async (metres, accuracy, badge, message, verified) => {
  stand(metres, accuracy)
  open([{ id: 'yard', name: 'Yard', type: 'GPS', location: GATE }])
  await screen.findByText(badge)
  press(new RegExp(`^Yard.*${metres}m away`))
  const metadata = { scanMethod: 'GPS', checkpointId: 'yard', checkpointName: 'Yard' }
  expect(finish).toHaveBeenCalledWith(
    'yard',
    expect.objectContaining({ verified, message }),
    expect.objectContaining(metadata),
    expect.objectContaining({ accuracy }),
  )
})

it('follows an officer who walks to a GPS checkpoint', async () => {
  vi.useFakeTimers({ toFake: ['setInterval'] })
  stand(77, 5)
  open([{ id: 'yard', name: 'Yard', type: 'GPS', location: GATE }])
  await screen.findByText('Outside Radius')
  stand(3, 5)
  act(() => void vi.advanceTimersByTime(5000))
  vi.useRealTimers()
  await screen.findByText('In Range')
})

it('takes the position of a phone whose location was off until its own question for it', async () => {
  stand(3, 5)
  const isOff = Object.assign(new Error('Location services are not enabled.'), { code: 'OS-PLUG-GLOC-0007' })
  phone.answer('Geolocation.checkPermissions', isOff)
  open([{ id: 'yard', name: 'Yard', type: 'GPS', location: GATE }])
  await screen.findByText('In Range')
})

it('asks for the method where a site has several', async () => {
  open([
    { id: 'a', name: 'A' },
    { id: 'b', name: 'B', type: 'GPS', location: GATE },
  ])
  const isEnabled = (name: RegExp) => !(screen.getByRole('button', { name }) as HTMLButtonElement).disabled
  expect([/^Scan QR/, /^Scan NFC/, /^GPS/].map(isEnabled)).toEqual([true, false, true])
  press(/^GPS/)
  await screen.findByText('No GPS Fix')
  const refusal = 'Location permission is blocked. Allow location in Android app settings and try again.'
  expect(await screen.findAllByText(refusal)).toHaveLength(2)
  press('Back to scan methods')
  screen.getByText('Choose Scan Method')
})
