import { expect, it } from 'vitest'
import { describeCompliance, describeRounds } from './reportLines'
import { complianceCheckpointKey, gatherShiftFacts, type ShiftEntry } from './shiftFacts'

const entry = (type: string, content = '', metadata?: ShiftEntry['metadata'], timestamp = 1): ShiftEntry => ({
  ...{ id: crypto.randomUUID(), type, content, metadata, timestamp },
})
const gather = (entries: ShiftEntry[], ...names: string[]) =>
  gatherShiftFacts({
    ...{ shiftStartTime: 0, shiftEndTime: 2, entries, locationPingCount: 0 },
    checkpoints: names.map((name) => ({ id: `id of ${name}`, name })),
  })

it.each([
  [{ checkpointId: ' a1 ', checkpointName: 'Gate' }, 'Verified Checkpoint: Dock', 'id:a1'],
  [{ checkpointId: ' ', checkpointName: ' Gate ' }, '', 'name:gate'],
  [undefined, 'verified checkpoint:  GATE ', 'name:gate'],
  [undefined, 'Verified Checkpoint: Gate\nlate', null],
  [undefined, 'Scanned (a1) (b2)', 'id:a1'],
  [undefined, 'Scanned', null],
])('knows the checkpoint of a scan by %o or "%s"', (metadata, content, key) => {
  expect(complianceCheckpointKey(entry('SCAN', content, metadata))).toBe(key)
})

it.each([
  ['each checkpoint counts once', ['A', 'A', 'B'], ['A', 'B', 'C', 'D'], 2, 4, 50],
  ['one that came up during the shift replaces none', ['A', 'B', 'New'], ['A', 'B', 'C'], 3, 4, 75],
  ['without checkpoints there is no score', ['New'], [], 1, 1, undefined],
])('%s', (_, scanned, names, count, expected, complianceScore) => {
  const scans = scanned.map((name) => entry('SCAN', '', { checkpointId: `id of ${name}`, checkpointName: name }))
  const facts = gather(scans, ...names)
  expect(facts).toMatchObject({ totalCheckpointsExpected: expected })
  expect([facts.checkpoints.length, facts.visits.length, facts.complianceScore]).toEqual([
    count,
    expected,
    complianceScore,
  ])
})

it('rates nobody who stays at the gate while a colleague walks', () => {
  const checkpoints = [
    { id: 'a', name: 'Roof', colleagueScans: [{ timestamp: 1, isShared: true }] },
    { id: 'b', name: 'Dock' },
  ]
  const shift = { shiftStartTime: 0, shiftEndTime: 60 * 60_000, locationPingCount: 0, checkpoints }
  const facts = gatherShiftFacts({ ...shift, entries: [] })
  expect(facts).toMatchObject({ complianceScore: undefined, totalCheckpointsVisited: 1, totalCheckpointsExpected: 2 })
  expect(gatherShiftFacts({ ...shift, entries: [entry('SCAN', '', { checkpointId: 'b' })] }).complianceScore).toBe(100)
  expect(describeRounds(facts)).toBe('Not scanned: Dock.')
  const checkIn = entry('SYSTEM', 'Manual Location Check-In\nNotes: The label at the dock is torn.')
  const torn = gatherShiftFacts({ ...shift, entries: [checkIn] })
  expect(describeRounds(torn)).toBe('Not scanned: Dock (checked in there by hand).')
  const replaced = gatherShiftFacts({
    ...shift,
    shiftEndTime: 300 * 60_000,
    entries: [checkIn, entry('SCAN', '', { checkpointId: 'b' }, 0)],
  })
  expect(describeRounds(replaced)).toMatch(/in this shift: 5h 0m \(Dock, checked in there by hand\)\.$/)
  const visit = gatherShiftFacts({ ...shift, shiftEndTime: 50 * 60_000, entries: [] })
  expect([visit.visits, describeRounds(visit)], 'whoever looked in has missed nothing').toEqual([[], null])
})

it.each([
  ['a visit for something else', 59, [], undefined, 'No checkpoint was scanned.'],
  ['a watch without a round', 60, [], 0, 'Not scanned: a, b.'],
  ['a visit that leaves one out', 59, ['b'], 50, 'Not scanned: a.'],
  [
    'one round and a gap for a night',
    480,
    ['b'],
    50,
    'Not scanned: a. Some checkpoints were scanned later than the required cadence. Longest time without a scan in this shift: 7h 59m (b).',
  ],
  ['a visit by car without leaving it', 6, [], undefined, 'No checkpoint was scanned.'],
  ['a start by mistake', 2, [], undefined, null],
])('scores %s', (_, minutes, scanned, complianceScore, remark) => {
  const checkpoints = ['a', 'b'].map((id) => ({ id, name: id }))
  const shift = { shiftStartTime: 0, shiftEndTime: minutes * 60_000, locationPingCount: 0, checkpoints }
  const facts = gatherShiftFacts({
    ...shift,
    entries: scanned.map((checkpointId) => entry('SCAN', '', { checkpointId })),
  })
  expect(facts.complianceScore).toBe(complianceScore)
  expect(describeRounds(facts)?.slice(0, remark?.length) ?? null).toBe(remark)
})

it.each([
  ['Verified Checkpoint:   Dock', { checkpointName: 'Gate', scanVerified: false }, 'Gate', 'no position'],
  ['verified checkpoint:   dock', null, 'Dock', undefined],
  ['Tag read', null, 'Unknown', undefined],
  ['', { nfcUidVerified: false, scanVerified: true }, 'Unknown', 'perhaps a copied tag'],
  ['', { verification: { withinRange: false }, scanDistanceMeters: 19_905 }, 'Unknown', '19.9km away'],
  ['', { verification: { withinRange: false }, positionValidation: { valid: false } }, 'Unknown', 'doubtful position'],
  ['', { verification: { withinRange: true }, scanDistanceMeters: 12 }, 'Unknown', undefined],
])('reads of "%s" %o the checkpoint %s, in doubt: %s', (content, metadata, name, doubt) => {
  const { checkpoints } = gather([entry('SCAN', content, metadata)], 'Dock')
  expect(checkpoints).toEqual([{ name, scanMethod: 'QR', timestamp: 1, verified: !doubt, doubt }])
})

it('counts photos and videos, but no map of a check-in', () => {
  const upload = entry('IMAGE', '', { storagePaths: ['a.jpg', 'b.jpg'], videoStoragePaths: ['c.mp4'] })
  const place = entry('SYSTEM', '', { isManualCheckIn: true, lat: 1, lng: 2, imageUrl: 'https://maps.test/1,2.png' })
  const incident = entry('INCIDENT', 'Door', { photos: ['d.jpg'] })
  expect(gather([upload, place, incident]).imageCount).toBe(4)
})

it('tells the words of a photo that has not arrived, or never will', () => {
  const photos = [
    entry('IMAGE', 'Image Uploaded: "Seal"', { storagePath: 'a.jpg' }),
    entry('IMAGE', 'Image Uploaded: "Gate"', { storagePaths: ['b.jpg'], isUploadPending: true }),
    entry('IMAGE', 'Image Uploaded: "Dock"\nLost.', { storagePaths: [] }),
  ]
  expect(gather(photos).activityTimeline.map(({ content }) => content)).toEqual([
    'Image Uploaded: "Gate"\nSome files are still on the officer\'s phone.',
    'Image Uploaded: "Dock"\nLost.',
  ])
})

it('tells and counts nothing of what the phone tells its officer alone: nobody else knows of it', () => {
  const warning = { ...entry('SYSTEM', 'MISSED SCAN: Checkpoint Gate'), audience: 'officer' }
  const picture = { ...entry('INCIDENT', 'Door'), audience: 'both' }
  const { activityTimeline, complianceScore } = gather(
    [warning, picture, entry('SCAN', '', { checkpointId: 'id of A' })],
    'A',
  )
  expect([activityTimeline.map(({ content }) => content), complianceScore]).toEqual([['Door', ''], 100])
})

it.each([
  [[50, 114, 170], true],
  [[50, 116, 170], false],
  [[70, 130, 170], false],
  [[50, 110], true],
  [[50, 85], false],
  [[], false],
])('knows whether scans after %j minutes of 180 kept the cadence', (minutes, isCadenceKept) => {
  const entries = minutes.map((minute) => entry('SCAN', '', { checkpointId: 'a' }, minute * 60_000))
  const checkpoints = [{ id: 'a', name: 'Gate', requiredCadenceMin: 60 }]
  const shift = { shiftStartTime: 0, shiftEndTime: 180 * 60_000, locationPingCount: 0 }
  expect(gatherShiftFacts({ ...shift, entries, checkpoints })).toMatchObject({ isCadenceKept })
  const facts = gatherShiftFacts({ ...shift, entries, checkpoints, isUnfinished: true })
  expect(facts.isCadenceKept, 'while the phone may bring more').toBe(undefined)
  const changed = { id: 'b', name: 'Dock', hasNewCadence: true }
  const others = gatherShiftFacts({ ...shift, entries, checkpoints: [...checkpoints, changed] })
  expect(others.isCadenceKept, 'beside one whose interval was changed').toBe(isCadenceKept ? undefined : false)
})

it('tells where the officer checked in, but not after the watch', () => {
  const checkIn = (minute: number, place = {}) =>
    entry('SYSTEM', `Check-In ${minute}`, { isManualCheckIn: true, ...place }, minute * 60_000)
  const far = { offSiteWarning: true, siteDistanceMeters: 2224 }
  const facts = gatherShiftFacts({
    ...{ shiftStartTime: 0, shiftEndTime: 60 * 60_000, checkpoints: [], locationPingCount: 0 },
    entries: [checkIn(10), checkIn(20, far), checkIn(90, far)],
  })
  expect(facts.activityTimeline.map(({ content }) => content)).toEqual([
    'Check-In 10',
    'Check-In 20 (phone 2.2km away)',
  ])
})

it('calls no scan late where one checkpoint of many was left out', () => {
  const names = Array.from({ length: 12 }, (_, i) => `Floor ${i}`)
  const walk = (scanned: string[], minutes: number[]) =>
    gatherShiftFacts({
      ...{ shiftStartTime: 0, shiftEndTime: 120 * 60_000, locationPingCount: 0 },
      checkpoints: names.map((name) => ({ id: name, name, requiredCadenceMin: 60 })),
      entries: minutes.flatMap((minute) =>
        scanned.map((name) => entry('SCAN', '', { checkpointId: name, checkpointName: name }, minute * 60_000)),
      ),
    })
  const tell = (facts: ReturnType<typeof walk>) => describeCompliance(facts.complianceScore ?? 0, facts.isCadenceKept)
  expect(tell(walk(names.slice(1), [50, 100]))).toBe('Not every checkpoint was scanned.')
  expect(tell(walk(names, [5]))).toBe('A checkpoint counts once in a shift, however often it was due.')
  expect(tell(walk(names, [50, 100]))).toMatch(/^All checkpoints scanned within required cadence/)
})
