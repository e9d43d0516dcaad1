import { expect, it } from 'vitest'
import { isCheckedInByHand } from './manualCheckIn'

it.each([
  ['The label at the dock is torn.', 'Dock', true],
  ['Gate 12 label torn', 'Gate 12', true],
  ['Gate 12 label torn', 'Gate 1', false],
  ['Manager’s office, label gone', "Manager's Office", true],
  ['label gone (north-west stairs)', 'North West Stairs', true],
  ['Señor Café: kein Schild', 'Cafe\u0301', true],
])('"%s" is about %s: %s', (notes, checkpoint, isAbout) => {
  const entries = [{ content: `Manual Location Check-In\nNotes: ${notes}` }]
  expect(isCheckedInByHand(entries, checkpoint)).toBe(isAbout)
})
