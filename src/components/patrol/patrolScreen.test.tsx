import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { ThemeProvider } from '../../providers/ThemeProvider'
import { ToastProvider } from '../../providers/ToastProvider'
import type { LogEntry } from '../../types/log'
import type { ShiftLimits } from '../../types/patrol'
import { LogFeedOverlay } from '../timeline/LogFeedOverlay'
import { ShiftLimitBanner } from '../timeline/ShiftLimitBanner'
import { CommandBar } from './CommandBar'
import { PatrolOverview } from './PatrolOverview'

afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

test('takes a double tap for one, also on two buttons', () => {
  vi.useFakeTimers({ now: 1_000_000 })
  const onOpenScanner = vi.fn()
  const onOpenCamera = vi.fn()
  render(<CommandBar isRecording={false} isProcessing={false} {...{ onOpenScanner, onOpenCamera }} />)
  const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }))
  press('Scan')
  vi.advanceTimersByTime(200)
  press('Scan')
  press('Photo')
  expect(onOpenScanner).toHaveBeenCalledOnce()
  expect(onOpenCamera).not.toHaveBeenCalled()
  vi.advanceTimersByTime(200)
  press('Photo')
  expect(onOpenCamera).toHaveBeenCalledOnce()
})

test('ends a dictation also under a finger that stays down', () => {
  vi.useFakeTimers({ now: 1_000_000 })
  const [onVoiceToggle, onOpenTextNote] = [vi.fn(), vi.fn()]
  render(<CommandBar isRecording isProcessing={false} {...{ onVoiceToggle, onOpenTextNote }} />)
  const stop = screen.getByRole('button', { name: 'Stop recording note' })
  fireEvent.pointerDown(stop)
  vi.advanceTimersByTime(700)
  fireEvent.pointerUp(stop)
  expect([onVoiceToggle.mock.calls.length, onOpenTextNote.mock.calls.length]).toEqual([1, 0])
})

test('records the next checkpoint while a slow line writes down what was dictated at the last one', () => {
  const [onOpenScanner, onTogglePatrol] = [vi.fn(), vi.fn()]
  render(<CommandBar isRecording={false} isProcessing {...{ onOpenScanner, onTogglePatrol }} isPatrolActive />)
  fireEvent.click(screen.getByRole('button', { name: 'Scan' }))
  expect(onOpenScanner).toHaveBeenCalledOnce()
  const end = screen.getByRole<HTMLButtonElement>('button', { name: 'End Pt.' })
  expect(end.disabled, 'the summary of the walk would lack the note').toBe(true)
})

const LIMITS: ShiftLimits = {
  softLimitMinutes: 480,
  hardLimitMinutes: 720,
  elapsedMinutes: 100,
  isLocked: false,
  lockedAt: null,
  lockedReason: null,
  isWarning: false,
  isOvertime: false,
  overrideUntil: null,
}
const LATER = Date.now() + 300_000

test.each<[string | null, Partial<ShiftLimits>]>([
  [null, {}],
  ['Soft Limit Reached', { elapsedMinutes: 485 }],
  ['Hard Limit Exceeded', { elapsedMinutes: 720 }],
  [null, { elapsedMinutes: 800, overrideUntil: LATER }],
  ['Shift Locked', { isLocked: true, overrideUntil: LATER }],
])('says %s', (title, limits) => {
  render(<ShiftLimitBanner limits={{ ...LIMITS, ...limits }} onRequestExtension={vi.fn()} onEndShift={vi.fn()} />)
  expect(screen.queryByRole('alert')?.querySelector('p')?.textContent ?? null).toBe(title)
})

test('shows whom to call, how far the site is, and what the office wants done at single checkpoints with the orders of the site', () => {
  const checkpoints = [
    { id: 'gate', name: 'Gate', instructions: 'Count the seals.' },
    { id: 'ramp', name: 'Ramp', requiredCadenceMin: 30 },
  ]
  const contact = { contactName: 'Rita Moss', contactPhone: '5551234567' }
  const place = { address: '1 Mill Road', location: { lat: 40, lng: -75, timestamp: 0 }, geofenceRadius: 150 }
  const site = { name: 'Mill', instructions: 'Mind the dog.', checkpoints, ...place, ...contact }
  const away = { lat: 40.02, lng: -75 }
  render(
    <ThemeProvider>
      <PatrolOverview site={site} currentTime={0} aiSummary="" logs={[]} guardLocation={away} onOpenMap={vi.fn()} />
    </ThemeProvider>,
  )
  screen.getByText('2.2km from 1 Mill Road')
  expect(screen.getByRole('link', { name: /Rita Moss/ }).getAttribute('href')).toBe('tel:5551234567')
  expect(screen.getByText(/^Mind the dog/).textContent).toBe(
    'Mind the dog.\n\nGate: Count the seals.\nRamp (every 30 min)',
  )
})

test("keeps a note's category when it is changed, and the editor open when saving failed", async () => {
  const note: LogEntry = { id: 'n1', timestamp: 1, type: 'OBSERVATION', content: '[Weather]  heavy rain' }
  const onUpdateLog = vi.fn().mockRejectedValueOnce(new Error('refused')).mockResolvedValue(undefined)
  render(
    <ThemeProvider>
      <LogFeedOverlay
        logs={[note]}
        user={{ name: 'Marcus Reed' }}
        shiftStartTime={1}
        assignedSiteName="Yard"
        isOpen
        onClose={vi.fn()}
        onUpdateLog={onUpdateLog}
      />
    </ThemeProvider>,
    { wrapper: ToastProvider },
  )
  fireEvent.click(screen.getByRole('button', { name: 'Edit note' }))
  const field = screen.getByRole('textbox', { name: 'Note' })
  expect(field).toHaveProperty('value', 'heavy rain')
  fireEvent.change(field, { target: { value: 'light rain ' } })
  const save = () => fireEvent.click(screen.getByRole('button', { name: 'Save' }))
  save()
  expect(onUpdateLog).toHaveBeenCalledWith('n1', '[Weather]  light rain')
  await vi.waitFor(() => expect(screen.getByRole('button', { name: 'Save' }).getAttribute('aria-busy')).toBeNull())
  expect(field).toHaveProperty('value', 'light rain ')
  save()
  await vi.waitFor(() => expect(screen.queryByRole('textbox')).toBeNull())
})

test('leaves the next note open while the change of the one before is still on its way', async () => {
  const notes = ['rain', 'fog'].map(
    (text, index): LogEntry => ({ id: text, timestamp: index, type: 'OBSERVATION', content: `[Weather] ${text}` }),
  )
  let answer = () => {}
  const onUpdateLog = () => new Promise<void>((resolve) => (answer = resolve))
  render(
    <ThemeProvider>
      <ToastProvider>
        <LogFeedOverlay
          isOpen
          logs={notes}
          user={{ name: 'Dizi' }}
          shiftStartTime={0}
          assignedSiteName="Mill"
          onClose={vi.fn()}
          onUpdateLog={onUpdateLog}
        />
      </ToastProvider>
    </ThemeProvider>,
  )
  const editNext = (value: string) => {
    // The note that is open has no such button.
    fireEvent.click(screen.getAllByRole('button', { name: 'Edit note' })[0] as HTMLElement)
    fireEvent.change(screen.getAllByLabelText('Note').at(-1) as HTMLElement, { target: { value } })
  }
  editNext('heavy rain')
  fireEvent.click(screen.getByRole('button', { name: 'Save' }))
  editNext('fog at the gate, camera 3 is blind')
  await act(async () => answer())
  expect((screen.getByLabelText('Note') as HTMLTextAreaElement).value).toBe('fog at the gate, camera 3 is blind')
})

test('keeps what was changed in a note while the next one is corrected, too', () => {
  const notes = ['two man', 'gait open'].map(
    (content, index): LogEntry => ({ id: content, timestamp: index, type: 'OBSERVATION', content }),
  )
  const onUpdateLog = vi.fn(async () => {})
  render(
    <ThemeProvider>
      <LogFeedOverlay
        isOpen
        logs={notes}
        user={{ name: 'Dizi' }}
        shiftStartTime={0}
        assignedSiteName="Mill"
        onClose={vi.fn()}
        onUpdateLog={onUpdateLog}
      />
    </ThemeProvider>,
    { wrapper: ToastProvider },
  )
  const editNext = () => fireEvent.click(screen.getAllByRole('button', { name: 'Edit note' })[0] as HTMLElement)
  editNext()
  fireEvent.change(screen.getByLabelText('Note'), { target: { value: 'two men at the gate' } })
  editNext()
  screen.getByDisplayValue('gait open')
  screen.getByDisplayValue('two men at the gate')
  for (const save of screen.getAllByRole('button', { name: 'Save' })) fireEvent.click(save)
  expect(onUpdateLog.mock.calls).toEqual([
    ['two man', 'two men at the gate'],
    ['gait open', 'gait open'],
  ])
})
