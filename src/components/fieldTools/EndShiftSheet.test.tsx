import 'fake-indexeddb/auto'
import { cleanup, configure, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { AuthContext } from '../../providers/AuthProvider'
import { ToastProvider } from '../../providers/ToastProvider'
import { flushPendingShiftReports } from '../../services/reports/shiftReportSaving'
import { backend, holdAnswers, interceptRequests, signIn } from '../../testing/backend'
import { findPerson, readRow } from '../../testing/rows'
import type { AuthContextValue } from '../../types/auth'
import type { LogEntry } from '../../types/log'
import type { ShiftEnd } from '../../types/patrol'
import { toDateTimeLocalValue } from '../../utils/reports/dateTimeInput'
import { wait } from '../../utils/wait'
import { EndShiftSheet } from './EndShiftSheet'

// A busy machine saves slowly.
configure({ asyncUtilTimeout: 15_000 })

await signIn('officer')
const officer = await findPerson('officer')
// A watch ends when the next one begins.
await backend.sql('delete from shifts where user_id = $1', [officer.id])
const site = await readRow<{ id: string }>('select id from sites where organization_id = $1 limit 1', [
  officer.organizationId,
])
const endShift = vi.fn<(end: ShiftEnd) => Promise<boolean>>()
let shiftId = ''
let startTime = Date.now() - 20 * 3_600_000

beforeEach(() => {
  shiftId = crypto.randomUUID()
  startTime += 3_600_000
  endShift.mockReset().mockResolvedValue(true)
  const fix = { coords: { latitude: 34.1, longitude: -118.2, accuracy: 10 }, timestamp: Date.now() }
  const geolocation = { getCurrentPosition: (done: (position: typeof fix) => void) => done(fix) }
  Object.defineProperty(navigator, 'geolocation', { configurable: true, value: geolocation })
})
afterEach(cleanup)

const open = (more: SheetState = {}) => render(draw(more))

type SheetState = Partial<Parameters<typeof EndShiftSheet>[0]>

function draw(more: SheetState) {
  const currentUser = { ...officer, name: 'Marcus Webb', role: 'GUARD' }
  return (
    <ToastProvider>
      <AuthContext value={{ currentUser } as unknown as AuthContextValue}>
        <EndShiftSheet
          isOpen
          onClose={() => {}}
          onConfirmEndShift={endShift}
          guard={{
            ...{ id: officer.id, name: 'Marcus Webb', status: 'ON_PATROL', batteryLevel: 80, assignedRoute: 'Harbor' },
            // The patrol's last position is hours old.
            currentLocation: { lat: 34, lng: -118.2, timestamp: startTime },
          }}
          shiftStartTime={startTime}
          shiftId={shiftId}
          siteId={site.id}
          siteName="Harbor"
          siteLocation={{ lat: 34, lng: -118.2 }}
          {...more}
        />
      </AuthContext>
    </ToastProvider>
  )
}
const confirm = () => fireEvent.click(screen.getByRole('button', { name: 'Confirm End of Watch' }))
const readReport = () =>
  readRow<Record<string, unknown>>(
    `select r.*, t.metadata -> 'endStated' as is_marked from shift_reports r left join time_logs t using (shift_id)
     where guard_id = $1 and shift_start_time = $2`,
    [officer.id, new Date(startTime).toISOString()],
  )
/** What the app would send at its next start. */
async function readHeld() {
  vi.resetModules()
  const { readPendingShiftReports } = await import('../../services/reports/pendingShiftReports')
  return (await readPendingShiftReports()).filter(({ params }) => params.shiftId === shiftId)
}
const readAlerts = () => backend.sql("select id from admin_alerts where type = 'SHIFT_ENDED_OFF_SITE'")

it('keeps the notes until the shift is closed, and raises its alert once', async () => {
  endShift.mockResolvedValueOnce(false)
  const first = open()
  fireEvent.click(screen.getByRole('button', { name: 'Handoff Notes' }))
  fireEvent.change(screen.getByLabelText('Notes for next officer'), { target: { value: ' Dock door sticks ' } })
  confirm()
  await screen.findByText(/^The report was saved, but shift-end confirmation did not complete/)
  await waitFor(async () => expect(await readAlerts()).toHaveLength(1))
  first.unmount()

  open()
  expect(screen.getByLabelText('Notes for next officer')).toHaveProperty('value', ' Dock door sticks ')
  confirm()
  await waitFor(() => expect(endShift).toHaveBeenCalledTimes(2))
  expect(await readReport()).toMatchObject({ handoff_notes: 'Dock door sticks', end_location_verified: false })
  await waitFor(() => expect(Object.keys(localStorage).join()).not.toContain('handoff_draft'))
  expect(await readAlerts()).toHaveLength(1)
  expect(
    await backend.sql("select id from audit_logs where action = 'shift_ended_off_site' and resource_id = $1", [
      shiftId,
    ]),
  ).toHaveLength(1)
})

it('tells of an end away from the site also where the position comes after "Confirm"', async () => {
  let answer = () => {}
  const coords = { latitude: 34.1, longitude: -118.2, accuracy: 10 }
  const getCurrentPosition = (done: (position: object) => void) => {
    const before = answer
    answer = () => {
      before()
      done({ coords, timestamp: Date.now() })
    }
  }
  Object.defineProperty(navigator, 'geolocation', { configurable: true, value: { getCurrentPosition } })
  const alerts = await readAlerts()
  open()
  confirm()
  await waitFor(() => expect(endShift).toHaveBeenCalledOnce())
  expect(await readAlerts()).toEqual(alerts)
  answer()
  await waitFor(async () => expect(await readAlerts()).toHaveLength(alerts.length + 1))
})

it('tells of an incident that the phone learns of only after "Confirm"', async () => {
  let finishReading = () => {}
  const loadTimeline = () => new Promise<void>((done) => (finishReading = done))
  const { rerender } = open({ logs: [], isTimelineComplete: false, loadTimeline })
  // The officer writes notes first.
  await wait(300)
  const tappedAt = Date.now()
  confirm()
  await screen.findByRole('button', { name: 'Reading your timeline...' })
  const theft: LogEntry = { id: 'theft', timestamp: startTime + 1, type: 'INCIDENT', content: 'Copper stolen' }
  rerender(draw({ logs: [theft], isTimelineComplete: true, loadTimeline }))
  finishReading()
  await waitFor(() => expect(endShift).toHaveBeenCalledOnce())
  const { at = 0 } = endShift.mock.lastCall?.[0] ?? {}
  expect(Math.abs(at - tappedAt)).toBeLessThan(250)
  expect(await readReport()).toMatchObject({
    status: 'INCIDENT_REVIEW',
    is_marked: null,
    summary: expect.stringContaining('Copper stolen'),
  })
})

it('goes through with an end that was confirmed, whatever rain or a glove touches then', async () => {
  let finishReading = () => {}
  const loadTimeline = () => new Promise<void>((done) => (finishReading = done))
  const onClose = vi.fn(() => rerender(draw({ ...state, isOpen: false })))
  const state = { isTimelineComplete: false, loadTimeline, onClose }
  const { rerender } = open(state)
  confirm()
  await screen.findByRole('button', { name: 'Reading your timeline...' })
  fireEvent.click(screen.getByRole('button', { name: 'Close' }))
  finishReading()
  await waitFor(() => expect(endShift).toHaveBeenCalledOnce())
})

it('tells in its words also the note that was written down after "Confirm"', async () => {
  let finish = (_isWritten: boolean) => {}
  const writing = new Promise<boolean>((done) => {
    finish = done
  })
  const sheet = { logs: [] as LogEntry[], finishNotes: () => writing }
  const { rerender } = open(sheet)
  confirm()
  await wait(500)
  const note = { id: crypto.randomUUID(), type: 'OBSERVATION', content: 'Dock door sticks' } as LogEntry
  rerender(draw({ ...sheet, logs: [{ ...note, timestamp: startTime + 60_000 }] }))
  await wait(100)
  finish(true)
  await waitFor(() => expect(endShift).toHaveBeenCalledOnce())
  expect(await readReport()).toMatchObject({ told_entries: 1, summary: expect.stringContaining('Dock door sticks') })
})

it('asks when a forgotten watch ended, and proposes its last sign', async () => {
  startTime -= 24 * 3_600_000
  const forgottenSince = startTime + 8 * 3_600_000
  // A colleague has worked there since.
  const scanned_at = new Date(startTime + 20 * 3_600_000).toISOString()
  interceptRequests(({ url }) =>
    url.pathname.endsWith('/list_colleague_scans')
      ? Response.json([{ checkpoint_id: 'gate', scanned_at, is_shared: true }])
      : undefined,
  )
  const scan: LogEntry = {
    id: 's',
    timestamp: startTime,
    type: 'SCAN',
    content: '',
    metadata: { checkpointId: 'dock' },
  }
  const checkpoints = ['gate', 'dock'].map((id) => ({ id, name: id }))
  open({ forgottenSince, checkpoints, logs: [scan] })
  const entry = screen.getByLabelText('End of watch')
  expect(entry).toHaveProperty('value', toDateTimeLocalValue(forgottenSince))
  fireEvent.change(entry, { target: { value: toDateTimeLocalValue(startTime - 60_000) } })
  expect(screen.getByRole('button', { name: 'Confirm End of Watch' })).toHaveProperty('disabled', true)
  const stated = Math.floor((forgottenSince + 1_800_000) / 60_000) * 60_000
  fireEvent.change(entry, { target: { value: toDateTimeLocalValue(stated) } })
  const alerts = await readAlerts()
  confirm()
  await waitFor(() => expect(endShift).toHaveBeenCalledWith({ at: stated, isReportWaiting: false }))
  expect(await readReport()).toMatchObject({
    ...{ shift_end_time: new Date(stated).toISOString(), is_marked: true },
    compliance_score: 50,
  })
  expect(await readAlerts(), 'the officer is at home by now').toEqual(alerts)
})

it.each([
  ['that recorded nothing after its beginning', 24, 0.2],
  ['of somebody who may still wait for the relief at a quiet gate', 13.6, 1.4],
])('proposes no end for a forgotten watch %s', (_, hours, lastHour) => {
  const shiftStartTime = Date.now() - hours * 3_600_000
  const forgottenSince = shiftStartTime + lastHour * 3_600_000
  open({ forgottenSince, shiftStartTime })
  const button = screen.getByRole('button', { name: 'Confirm End of Watch' })
  expect(button).toHaveProperty('disabled', true)
  // Who left so early says so.
  const value = toDateTimeLocalValue(forgottenSince)
  fireEvent.change(screen.getByLabelText('End of watch'), { target: { value } })
  expect(button).toHaveProperty('disabled', false)
})

it.each([
  ['at home', 'Location mismatch', 34],
  ['when the next one begins there', 'When did your watch end?', 34.1],
])('lets whoever ends the watch %s say when it ended', async (_, title, lat) => {
  open({ siteLocation: { lat, lng: -118.2 }, checkpoints: [{ id: 'gate', name: 'Gate' }] })
  await screen.findByText(title)
  const stated = Math.floor((startTime + 6 * 3_600_000) / 60_000) * 60_000
  fireEvent.change(screen.getByLabelText('End of watch'), { target: { value: toDateTimeLocalValue(stated) } })
  confirm()
  await waitFor(() => expect(endShift).toHaveBeenCalledWith({ at: stated, isReportWaiting: false }))
  expect(await readReport()).toMatchObject({ shift_end_time: new Date(stated).toISOString(), is_marked: true })
  expect(await readReport(), 'clients read it').toMatchObject({ end_location_lat: null })
})

it('asks nobody who sat behind a desk without rounds when the watch ended', async () => {
  open({ siteLocation: { lat: 34.1, lng: -118.2 } })
  await screen.findByText('VERIFIED')
  expect(screen.queryByText('When did your watch end?')).toBeNull()
})

it.each([
  ['every four hours', 240, false],
  ['every hour', 60, true],
])('after a pause of over four hours at a gate that is visited %s: %s, %s', async (_, requiredCadenceMin, isAsked) => {
  const timestamp = Date.now() - 4.1 * 3_600_000
  open({
    siteLocation: { lat: 34.1, lng: -118.2 },
    checkpoints: [{ id: 'gate', name: 'Gate', requiredCadenceMin }],
    logs: [{ id: 'scan', type: 'SCAN', content: 'Gate', timestamp, metadata: { checkpointId: 'gate' } }],
  })
  await screen.findByText('VERIFIED')
  expect(screen.queryByText('When did your watch end?') !== null).toBe(isAsked)
})

it('leaves the shift open when its report can be kept nowhere', async () => {
  interceptRequests(({ url, method }) =>
    method === 'POST' && url.pathname.endsWith('/shift_reports')
      ? Response.json({ code: '22001', message: 'value too long' }, { status: 400 })
      : undefined,
  )
  open()
  confirm()
  await screen.findByText(/^Report save failed: .*value too long\. Shift will stay open so the report is not lost\.$/)
  expect(endShift).not.toHaveBeenCalled()
  await waitFor(async () => expect(await readHeld(), 'or the next start would end it').toEqual([]))
})

it('closes the shift without a network, with a report of its own', async () => {
  interceptRequests(() => 'cut')
  open()
  confirm()
  await screen.findByText('Report Saved Locally')
  await waitFor(() => expect(endShift).toHaveBeenCalledOnce())
  expect(endShift).toHaveBeenCalledWith({ at: expect.any(Number), isReportWaiting: true })
  fireEvent.click(screen.getByRole('tab', { name: 'Report' }))
  expect(screen.getByText('Shift Report (Locally Generated)')).toBeTruthy()
})

it('tells whoever leaves without a line that the relief cannot read the note', async () => {
  interceptRequests(() => 'cut')
  open()
  fireEvent.click(screen.getByRole('button', { name: 'Handoff Notes' }))
  fireEvent.change(screen.getByLabelText('Notes for next officer'), { target: { value: 'Gas smell in P2' } })
  confirm()
  await screen.findByText('Report Saved Locally')
  await waitFor(() => expect(endShift).toHaveBeenCalledOnce())
  expect(screen.getByText(/please tell your relief what it says/)).toBeTruthy()
})

it('ends the watch at the time of the tap also when the app is closed while the report is written', async () => {
  const release = holdAnswers('gemini-api')
  open()
  const tappedAt = Date.now()
  confirm()
  await waitFor(async () => expect(await readHeld()).toHaveLength(1))
  const find = () => backend.sql('select from shift_reports where shift_id = $1', [shiftId])
  await flushPendingShiftReports()
  expect(await find(), 'not by the page in which the end may still be refused').toEqual([])
  cleanup()
  await wait(300)
  const { flushPendingShiftReports: flushInNextPage } = await import('../../services/reports/shiftReportSaving')
  await flushInNextPage()
  const { shift_end_time } = await readReport()
  expect(Date.parse(String(shift_end_time)) - tappedAt).toBeLessThan(300)
  expect(endShift).not.toHaveBeenCalled()
  release()
})

it('tells of a report that was half written when the phone ended the page', async () => {
  const kept = { savedAt: Date.now(), entry: { category: 'SECURITY', description: 'Tenant attacked' } }
  const key = `tq_typed_incident:${officer.id}`
  localStorage.setItem(key, JSON.stringify(kept))
  open()
  await screen.findByText('Not sent yet: incident report')
  localStorage.removeItem(key)
})

it('says that the office reads a note for one officer, too', () => {
  open({ otherOfficersOnSite: [{ id: 'relief', name: 'Ana Ruiz' }] })
  fireEvent.click(screen.getByRole('button', { name: 'Handoff Notes' }))
  fireEvent.click(screen.getByLabelText('Handoff To'))
  fireEvent.click(screen.getByRole('option', { name: 'Ana Ruiz' }))
  expect(screen.getByText(/^Notes will only be visible to/).textContent).toContain('your office')
})
