import { expect, it } from 'vitest'
import { describeScan } from './scanDoubt'

it.each([
  [{ scanVerified: true, verification: { withinRange: true } }, 'Verified Checkpoint: Dock'],
  [{ scanVerified: false }, 'Checkpoint Scanned (GPS Unverified): Dock'],
  [{ verification: { withinRange: false } }, 'Checkpoint Scanned (GPS Unverified): Dock'],
  [{ nfcUidVerified: false }, 'Checkpoint Scanned (Tag Unverified): Dock'],
])('tells a scan with %o as "%s"', (metadata, content) => {
  expect(describeScan('Dock', metadata)).toBe(content)
})
