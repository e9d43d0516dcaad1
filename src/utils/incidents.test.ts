import { expect, it } from 'vitest'
import type { IncidentRecord } from '../types/incident'
import { dedupeIncidents, mergeIncidentLists, toIncidentRecord } from './incidents'

function incident(id: string, secondsLater = 0, more: Partial<IncidentRecord> = {}): IncidentRecord {
  const people = { guardId: 'ann', guardName: 'Ann', siteId: 'depot', siteName: 'Depot' }
  const kind = { severity: 'LOW', category: 'FIRE', description: 'Smoke in stairwell B' } as const
  return { id, timestamp: secondsLater * 1000, ...people, ...kind, ...more }
}
const photos = ['a', 'b']

it.each<[string, IncidentRecord[], string[]]>([
  [
    'the entry before its event, whatever the evidence',
    [incident('shift-event-1', 2, { photos }), incident('e')],
    ['e'],
  ],
  ['the copy with more evidence', [incident('a', 0, { actionTaken: 'Put out' }), incident('b', 30)], ['a']],
  ['of equal copies the later one', [incident('b', 120), incident('a')], ['b']],
  ['both that have pictures', [incident('a', 0, { photos }), incident('b', 9, { photos: ['c'] })], ['a', 'b']],
  [
    'both whose pictures are not all here yet',
    [incident('a', 0, { photos }), incident('b', 9, { isUploadPending: true })],
    ['a', 'b'],
  ],
  ['both beyond two minutes', [incident('a'), incident('b', 121)], ['a', 'b']],
  [
    'one of a tagged text and a plain one',
    [incident('e'), incident('shift-event-1', 1, { description: '[FIRE] smoke in  stairwell b' })],
    ['e'],
  ],
  [
    'one where the event names its entry, hours later',
    [incident('e'), incident('shift-event-1', 9000, { originalLogId: 'e', severity: 'HIGH' })],
    ['e'],
  ],
  [
    'an old incident that a new entry claims to be',
    [incident('e', 0, { description: 'Rifles missing' }), incident('f', 9000, { originalLogId: 'e', photos })],
    ['e', 'f'],
  ],
  [
    'an incident that the event of somebody else claims to be',
    [incident('e', 0, { guardId: 'ben' }), incident('shift-event-1', 9000, { originalLogId: 'e', photos })],
    ['e', 'shift-event-1'],
  ],
])('keeps %s', (_, copies, left) => expect(dedupeIncidents(copies).map(({ id }) => id)).toEqual(left))

it('knows the reports that one record stands for: they are reviewed together', () => {
  const [first, second, third] = [incident('a'), incident('b', 1), incident('c', 2)]
  const [kept] = mergeIncidentLists(dedupeIncidents([first, second]), [third, incident('shift-event-1')])
  expect([kept?.id, kept?.copyIds]).toEqual(['b', ['a', 'c']])
})

it('lets a newcomer into the list of a screen only where it tells more', () => {
  const list = [incident('a', 10), incident('shift-event-1', 5, { category: 'OTHER' })]
  const merge = (...incoming: IncidentRecord[]) => mergeIncidentLists(list, incoming).map(({ id }) => id)
  expect(merge(incident('a', 10, { reviewed: true }))).toEqual(['a', 'shift-event-1'])
  expect(merge(incident('b', 20, { photos }), incident('e', 5, { category: 'OTHER' }))).toEqual(['b', 'e'])
  const rewritten = { originalLogId: 'a', photos, actionTaken: 'None', description: 'Light bulb replaced' }
  expect(merge(incident('shift-event-2', 9000, rewritten))).toEqual(['a', 'shift-event-1'])
  expect(merge(incident('c', 300))).toEqual(['c', 'a', 'shift-event-1'])
})

it('reads rows whose metadata hold anything at all', () => {
  const row = { id: 'a', timestamp: '2026-03-05T15:07:00Z', content: 'Text', location_lat: 0, location_lng: 5 }
  const metadata = { severity: 'DIRE', category: 7, photos: 'one.jpg', siteName: 'Old Mill', reviewedAt: 'soon' }
  expect(toIncidentRecord({ ...row, metadata }, {})).toMatchObject({
    severity: 'LOW',
    category: 'OTHER',
    description: 'Text',
    photos: ['one.jpg'],
    siteName: 'Old Mill',
    guardName: 'Unknown Officer',
    location: { lat: 0, lng: 5 },
    reviewedAt: undefined,
  })
})
