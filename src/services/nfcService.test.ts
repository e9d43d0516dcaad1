import { afterAll, afterEach, beforeEach, expect, it, vi } from 'vitest'
import { Phone } from '../testing/phone'
import { buildCheckpointNdefRecord, type NdefRecord } from '../utils/ndef'

const phone = new Phone()
const { getNfcAvailability, isNfcPlatform, scanCheckpointTag, stopNfcSession, writeCheckpointTag } = await import(
  './nfcService'
)

const TAG_LEFT_MS = 3000
beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true })
  phone.calls.length = 0
  phone.answer('CapacitorNfc.write', undefined)
  phone.answer('CapacitorNfc.startScanning', undefined)
})
afterEach(async () => {
  await stopNfcSession()
  await vi.advanceTimersByTimeAsync(TAG_LEFT_MS)
  vi.useRealTimers()
})
afterAll(() => phone.leave())

const bytes = (text: string, encoding: BufferEncoding = 'utf8') => [...Buffer.from(text, encoding)]
const record = (type: string, payload: number[]): NdefRecord => ({ tnf: 1, type: bytes(type), id: [], payload })
const touch = (records?: NdefRecord[], event = 'nfcEvent') =>
  phone.emit(event, { type: 'ndef', tag: { id: [4, -94, 0x1b], ndefMessage: records } })
const started = (times = 1) =>
  vi.waitFor(() => expect(phone.listCalls('CapacitorNfc.startScanning')).toHaveLength(times))

const LINK = 'any.example/scan?cp=CP-1'
it.each([
  ['its own writing', [buildCheckpointNdefRecord('abc')], 'abc'],
  ['a shortened link', [record('U', [4, ...bytes(LINK)])], 'CP-1'],
  ['text', [record('T', [2, ...bytes('entq://checkpoint/abc')])], 'abc'],
  ['wide text', [record('T', [0x82, ...bytes('en'), ...bytes('tq://checkpoint/abc', 'utf16le')])], 'abc'],
  ['another kind', [record('x', bytes('CP-1'))], 'CP-1'],
  ['a second record', [record('U', []), record('T', [0, ...bytes('hello')]), record('U', [4, ...bytes(LINK)])], 'CP-1'],
])('reads a tag with %s', async (_, records, checkpointId) => {
  const scan = scanCheckpointTag()
  await started()
  touch(records)
  expect(await scan).toMatchObject({ checkpointId, tagUid: '04A21B' })
})

it('goes on reading until the tag has left the phone, or Android would open another app for it', async () => {
  const scan = scanCheckpointTag()
  await started()
  touch([buildCheckpointNdefRecord('abc')])
  await scan
  await stopNfcSession()
  expect(phone.listCalls('CapacitorNfc.stopScanning')).toHaveLength(0)
  await vi.advanceTimersByTimeAsync(TAG_LEFT_MS)
  expect(phone.listCalls('CapacitorNfc.stopScanning')).toHaveLength(1)
  expect(phone.listHeardEvents()).toEqual([])
})

it('asks iPhones for the id of the tag, which they tell only in a session for tags', async () => {
  const [id, ndefMessage] = [[4, 162, 0x1b], [buildCheckpointNdefRecord('abc')]]
  phone.answer('CapacitorNfc.startScanning', ({ iosSessionType = 'ndef' }) => {
    const tag = iosSessionType === 'tag' ? { id, ndefMessage } : { ndefMessage }
    phone.emit('nfcEvent', { type: 'ndef', tag })
  })
  expect(await scanCheckpointTag()).toMatchObject({ checkpointId: 'abc', tagUid: '04A21B' })
  expect(await writeCheckpointTag('abc')).toEqual({ tagUid: '04A21B' })
})

it('waits a moment for a message that comes with a later event of the touch', async () => {
  const scan = scanCheckpointTag()
  await started()
  touch()
  touch([buildCheckpointNdefRecord('abc')], 'ndefDiscovered')
  expect(await scan).toMatchObject({ checkpointId: 'abc' })

  const foreign = scanCheckpointTag()
  await started(2)
  touch([record('T', [2, ...bytes('enhello')])])
  await expect(foreign).rejects.toMatchObject({ code: 'INVALID_TAG' })
})

it('lets a new session end the one before, which runs into its time limit and leaves the new one alone', async () => {
  const first = expect(scanCheckpointTag(60)).rejects.toMatchObject({ code: 'SCAN_TIMEOUT' })
  await started()
  const second = scanCheckpointTag()
  await started(2)
  await first
  expect(phone.listCalls('CapacitorNfc.stopScanning')).toHaveLength(1)
  touch([buildCheckpointNdefRecord('abc')])
  expect(await second).toMatchObject({ checkpointId: 'abc' })
})

it('writes a tag once, and says what went wrong', async () => {
  const writing = writeCheckpointTag('abc')
  await started()
  touch()
  touch(undefined, 'tagDiscovered')
  expect(await writing).toEqual({ tagUid: '04A21B' })
  expect(phone.listCalls('CapacitorNfc.write')).toEqual([
    { records: [buildCheckpointNdefRecord('abc')], allowFormat: true },
  ])

  phone.answer('CapacitorNfc.write', new Error('Tag is read-only'))
  const failing = writeCheckpointTag('abc')
  await started(2)
  touch()
  await expect(failing).rejects.toThrow('NFC write failed: Tag is read-only')
  await expect(writeCheckpointTag('')).rejects.toMatchObject({ code: 'INVALID_CHECKPOINT' })
  phone.answer('CapacitorNfc.startScanning', new Error('busy'))
  await expect(writeCheckpointTag('abc')).rejects.toMatchObject({ code: 'WRITE_START_FAILED' })
})

it('tells whether the phone can read tags', async () => {
  for (const [status, availability] of Object.entries({
    ...{ NFC_OK: 'ready', NFC_DISABLED: 'disabled', NDEF_PUSH_DISABLED: 'disabled', NO_NFC: 'unavailable' },
  })) {
    phone.answer('CapacitorNfc.getStatus', { status })
    expect(await getNfcAvailability()).toBe(availability)
  }
  phone.leave()
  expect(isNfcPlatform()).toBe(false)
  expect(await getNfcAvailability()).toBe('unavailable')
  await expect(scanCheckpointTag()).rejects.toMatchObject({ code: 'NO_NFC' })
})
