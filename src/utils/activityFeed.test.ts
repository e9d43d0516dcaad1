import { expect, it } from 'vitest'
import type { ActivityItem } from '../types/activity'
import { keepOnePerAction, normalizeActivityType, readCheckpointName } from './activityFeed'

function item(
  id: string,
  type: ActivityItem['type'],
  content: string,
  secondsLater = 0,
  more: Partial<ActivityItem> = {},
) {
  return { id, type, content, timestamp: secondsLater * 1000, userId: 'ann', userName: 'Ann', siteId: 'depot', ...more }
}

it.each([
  ['scan', 'SCAN'],
  ['GEOFENCE', 'GEOFENCE_EXIT'],
  ['SHIFT_EXTENDED', 'NOTE'],
  ['PATROL_END', 'NOTE'],
  ['', 'ALERT'],
])('shows the event "%s" as %s', (eventType, type) => expect(normalizeActivityType(eventType)).toBe(type))

it.each([
  ['Verified Checkpoint: North Gate (GPS 12 m)', 'North Gate'],
  ['Verified Checkpoint: Stairwell A (3rd floor)', 'Stairwell A (3rd floor)'],
  ['Checkpoint Scanned (GPS Unverified): North Gate', undefined],
])('reads the checkpoint of "%s"', (content, name) => expect(readCheckpointName('SCAN', content)).toBe(name))

const scan = item('a', 'SCAN', 'Verified Checkpoint: Gate')
const walkedIn = item('e', 'NOTE', 'Patrol Started at Depot', 0, { metadata: { action: 'PATROL_START' } })
const summary = item('r-end', 'SHIFT_END', 'Ended shift at Depot | 8.0h | 95% compliance')

it.each<[string, ActivityItem[], string[]]>([
  ['the event of a scan', [scan, item('shift-event-1', 'SCAN', scan.content, 3)], ['a']],
  ['another scan of the same place', [scan, item('shift-event-1', 'SCAN', scan.content, 5)], ['a', 'shift-event-1']],
  [
    'an event that names its entry, hours later and in other words',
    [scan, item('shift-event-1', 'SCAN', 'Gate', 9000, { metadata: { originalLogId: 'a' } })],
    ['a'],
  ],
  [
    'the three rows of a begun shift',
    [
      walkedIn,
      item('shift-event-1', 'SHIFT_START', 'Patrol started at Depot', 2),
      item('shift-start-ann-0', 'SHIFT_START', 'Started shift at Depot', 1),
    ],
    ['shift-start-ann-0'],
  ],
  [
    'the event of a begun shift that arrives before its officer is known',
    [walkedIn, item('shift-event-1', 'SHIFT_START', 'Patrol started at Depot', 2, { userId: 'unknown' })],
    ['e'],
  ],
  [
    'the entry of a begun shift that was heard live, beside the patrol that was read since',
    [{ ...walkedIn, type: 'SHIFT_START' }, item('shift-start-ann-0', 'SHIFT_START', 'Started shift at Depot', 1)],
    ['shift-start-ann-0'],
  ],
  [
    'two officers who begin together',
    [
      item('shift-start-ann-0', 'SHIFT_START', 'x'),
      item('shift-start-bob-0', 'SHIFT_START', 'x', 0, { userId: 'bob' }),
    ],
    ['shift-start-ann-0', 'shift-start-bob-0'],
  ],
  ['a note of the end beside its report', [summary, item('n', 'NOTE', 'Patrol  Ended at Depot', 60)], ['r-end']],
  ['a note of an earlier end', [summary, item('n', 'NOTE', 'Patrol Ended at Depot', 61)], ['r-end', 'n']],
  ['an end at another site', [summary, item('n', 'NOTE', 'Patrol Ended', 1, { siteId: 'mill' })], ['r-end', 'n']],
])('tells once: %s', (_, items, left) => {
  expect(keepOnePerAction(items).map(({ id }) => id)).toEqual(left)
  expect(keepOnePerAction(items.toReversed()).map(({ id }) => id)).toEqual(left.toReversed())
})

it('stays quick with a thousand officers on patrol', () => {
  const patrols = Array.from({ length: 1200 }, (_, n) =>
    item(`shift-start-${n}`, 'SHIFT_START', 'x', 0, { userId: `${n}` }),
  )
  const start = performance.now()
  expect(keepOnePerAction(patrols)).toHaveLength(1200)
  expect(performance.now() - start).toBeLessThan(200)
})
