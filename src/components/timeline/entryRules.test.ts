import { expect, test } from 'vitest'
import type { LogEntry } from '../../types/log'
import { findEntryFiles } from '../../utils/entryMedia'
import { findHeading } from './entryHeading'
import { findParagraphs, isShownEntry, splitCategoryTag } from './entryRules'

const NAME = 'Officer Dizi Zizuz'

function entry(type: LogEntry['type'], content: unknown, metadata?: Record<string, unknown>): LogEntry {
  return { id: 'e', timestamp: 1, type, content: content as string, metadata }
}

test.each([
  ['an ordinary system entry', entry('SYSTEM', 'Battery'), false],
  ['a severe one', entry('SYSTEM', 'Breach', { severity: 'HIGH' }), true],
  ['the start of a walk', entry('SYSTEM', 'Walk', { action: 'PATROL_WALK_START' }), false],
  ['an empty reply of the assistant', entry('CHAT', 'AI: Standing by.'), false],
  ["the officer's own line", entry('CHAT', 'Dizi: Standing by.'), true],
])('shows or hides %s', (_, log, isShown) => {
  expect(isShownEntry(log, NAME)).toBe(isShown)
})

test.each([
  [entry('OBSERVATION', 'Standing by.'), ['No additional details available.']],
  [entry('OBSERVATION', '[Weather]  heavy rain\n\nfrom the north'), ['heavy rain', 'from the north']],
  [entry('CHAT', 'Dizi: gate locked'), ['gate locked']],
  [entry('PATROL_SUMMARY', '', { patrolEventCount: 1 }), ['Patrol completed. 1 event logged.']],
  [entry('ANALYSIS', { response: ' ', message: 'All quiet' }), ['All quiet']],
  [
    entry('SYSTEM', 'Manual Location Check-In (Photo Verified)', { isManualCheckIn: true, offSiteWarning: false }),
    ['Location status confirmed via GPS.'],
  ],
  [entry('SYSTEM', 'Manual Location Check-In', { isManualCheckIn: true }), ['GPS could not confirm the place.']],
  [
    entry('SYSTEM', 'Manual Location Check-In', {
      isManualCheckIn: true,
      offSiteWarning: true,
      siteDistanceMeters: 2291,
    }),
    ['GPS shows another place.'],
  ],
  [entry('SYSTEM', 'Manual Location Check-In Notes: by the gate', { isManualCheckIn: true }), ['by the gate']],
])('says %o in plain words', (log, paragraphs) => {
  expect(findParagraphs(log, NAME)).toEqual(paragraphs)
})

test.each([
  [{}, 'Checked In'],
  [{ offSiteWarning: false }, 'Location Verified'],
  [{ offSiteWarning: true, siteDistanceMeters: 2291 }, 'Checked In 2.3km Away'],
])('says where an officer checked in: %o', (place, text) => {
  expect(findHeading(entry('SYSTEM', '', { isManualCheckIn: true, ...place }), 'checkIn')?.text).toBe(text)
})

test("keeps a note's category and the blanks after it as they are stored", () => {
  expect(splitCategoryTag('[Weather]  heavy rain')).toEqual(['[Weather]  ', 'heavy rain'])
})

test('prefers the stored copy of a photo to that on the device', () => {
  const both = entry('IMAGE', 'x', { storagePaths: ['u/a.jpg'], images: ['data:image/jpeg;base64,AA'] })
  expect(findEntryFiles(both).pictures).toEqual(['u/a.jpg'])
  const unsent = entry('IMAGE', 'x', { storagePaths: [], images: ['data:image/jpeg;base64,AA'] })
  expect(findEntryFiles(unsent).pictures).toEqual(['data:image/jpeg;base64,AA'])
})
