import { expect, it } from 'vitest'
import { extractCheckpointId, parseCheckpointQr } from './checkpointCodes'

const UUID = '6f9619ff-8b86-d011-b42d-00c04fc964ff'

it.each([
  ['https://any.example/scan?cp=ABC&site=S1&name=Gate', 'ABC', 'any.example'],
  ['https://any.example/scan?cp=North%20Gate', 'North Gate', 'any.example'],
  ['https://any.example/checkpoint/ab_12/more', 'ab_12', 'any.example'],
  ['tq://checkpoint/xyz', 'xyz', 'tarvoxen-quarn'],
  [` ${UUID}\n`, UUID, 'legacy-uuid'],
  ['A1B2C3', 'A1B2C3', 'internal'],
  ['CP-7', 'CP-7', 'internal'],
  ['checkpoint-dock-2', 'checkpoint-dock-2', 'internal'],
])('finds the checkpoint in %j, on labels and on tags', (text, checkpointId, domain) => {
  expect(parseCheckpointQr(text)).toEqual({ isValid: true, checkpointId, domain })
  expect(extractCheckpointId(text)).toBe(checkpointId)
})

it.each([
  ['  ', 'Empty QR code data'],
  ['javascript:alert(1)', 'Invalid QR code format'],
  ['data:text/html,x', 'Invalid QR code format'],
  ['https://any.example/scan?cp=&site=S1', 'QR code URL does not contain checkpoint data'],
  ['https://any.example/scanner/ab', 'QR code URL does not contain checkpoint data'],
  ['https://', 'QR code URL does not contain checkpoint data'],
])('refuses %j', (text, reason) => {
  expect(parseCheckpointQr(text)).toEqual({ isValid: false, reason })
  expect(extractCheckpointId(text)).toBeNull()
})

it('takes unknown text whole from a label, and none from a tag', () => {
  expect(parseCheckpointQr('/scan?cp=X')).toMatchObject({
    isValid: true,
    checkpointId: '/scan?cp=X',
    domain: 'unverified',
  })
  expect(extractCheckpointId('/scan?cp=X')).toBeNull()
})
