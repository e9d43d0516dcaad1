import { expect, test } from 'vitest'
import { gatherShiftFacts } from '../../../src/utils/reports/shiftFacts.ts'
import { createReportClock } from './reportClock.ts'
import { layOutReport, type PaperMedium } from './reportPdf.ts'
import { layOutIncidents, layOutPhotos } from './reportPdfFacts.ts'
import { collectShiftMedia } from './shiftMedia.ts'
import type { EntryRow, ReportRow } from './shiftRecord.ts'

test('each photo has its whole caption, and the time at the site', () => {
  const photos = ['Gate closed', 'Dock clear', 'Fence bent'].map((caption, i) => {
    return { id: caption, timestamp: i * 60_000, caption, isVideo: false, dataUrl: 'data:' }
  })
  const clock = createReportClock('America/Los_Angeles', '1969-12-31T07:00:00Z')
  const page = JSON.stringify(layOutPhotos(photos, clock))
  expect(page).toMatch(/Dec 31, 4:00\sPM/)
  for (const { caption } of photos) expect(page).toContain(`PM\\n${caption}`)
})

test('an incident says that photos of it are still to come', () => {
  const incident = { timestamp: 0, category: 'FIRE', severity: 'HIGH', description: 'Smoke' }
  const layOut = (isUploadPending: boolean) =>
    JSON.stringify(layOutIncidents({ incidents: [{ ...incident, isUploadPending }] }, [], createReportClock('UTC')))
  expect([layOut(true), layOut(false)].map((page) => page.includes("still on the officer's phone"))).toEqual([
    true,
    false,
  ])
})

test('a long statement stands there to its last word', () => {
  const statement = `${'The witness saw two men at the gate. '.repeat(150)}Police report 26-118843.`
  const incident = {
    timestamp: 0,
    category: 'SECURITY',
    severity: 'HIGH',
    description: statement,
    actionTaken: statement,
  }
  const page = JSON.stringify(layOutIncidents({ incidents: [incident] }, [], createReportClock('UTC')))
  expect(page.match(/Police report 26-118843/g)).toHaveLength(2)
})

test('what an officer wrote with a video, or with a photo that found no room, stands there once', () => {
  const statement = `${'She saw two men at the gate. '.repeat(60)}Licence plate 7ABC123.`
  const uploads: [words: string, type: 'photo' | 'video', dataUrl?: string][] = [
    ['Gate closed', 'photo', 'data:'],
    ['Man climbs over the fence', 'video'],
    ['Pallets block the exit', 'photo'],
    [statement, 'photo', 'data:'],
  ]
  const entries = uploads.map(([words, type], i) => ({
    id: `e${i}`,
    type: 'IMAGE',
    content: `1 Image Uploaded: "${words}"`,
    timestamp: i * 60_000,
    metadata: { [type === 'video' ? 'videoStoragePaths' : 'storagePaths']: ['a'] },
  }))
  const checkIn = { isManualCheckIn: true, notes: 'Dock A by hand', storagePath: 'a' }
  entries.push({
    ...{ id: 'e9', type: 'SYSTEM', timestamp: 540_000 },
    content: 'Notes: Dock A by hand',
    metadata: checkIn as object as { a: string[] },
  })
  const shift = { shiftStartTime: 0, shiftEndTime: 3_600_000, checkpoints: [], locationPingCount: 0 }
  const media: PaperMedium[] = [
    ...uploads.map(([caption, type, dataUrl], i) => ({
      ...{ id: `e${i}-photo-0`, timestamp: i * 60_000, caption, dataUrl },
      isVideo: type === 'video',
    })),
    { id: 'e9-photo-0', timestamp: 540_000, caption: 'Location Check-In: Dock A by hand', isVideo: false },
  ]
  const report = { id: 'r', date: '1970-01-01', summary: '## Summary\nQuiet.', timezone: 'UTC' } as ReportRow
  const facts = gatherShiftFacts({ ...shift, entries })
  const page = JSON.stringify(layOutReport({ report, agency: null, facts, media, onlineReport: null }))
  const count = (words: string) => page.split(words).length - 1
  expect(['Gate closed', 'Man climbs', 'Pallets block', 'Licence plate 7ABC123', 'Dock A by hand'].map(count)).toEqual([
    1, 1, 1, 1, 1,
  ])
})

test('a witness has the own words also where the AI tells of them in others', () => {
  const statement = 'The driver of 7ABC123 told me that he had lost the keys.'
  const entries = [{ id: 'e', type: 'OBSERVATION', content: `[SAFETY] ${statement}`, timestamp: 60_000 }]
  const facts = gatherShiftFacts({
    ...{ shiftStartTime: 0, shiftEndTime: 3_600_000, entries, checkpoints: [], locationPingCount: 0 },
  })
  const count = (observation: string) => {
    const summary = `## Summary\nQuiet.\n\n## Observations\n- ${observation}`
    const report = { id: 'r', date: '1970-01-01', summary, timezone: 'UTC' } as ReportRow
    const page = JSON.stringify(layOutReport({ report, agency: null, facts, media: [], onlineReport: null }))
    return page.split(statement).length - 1
  }
  expect(count('A driver gave a statement about lost keys.')).toBe(1)
  expect(count(`12:01 AM: ${statement}`)).toBe(1)
})

test('where the phone checked in after the watch stays with its officer', () => {
  const metadata = { isManualCheckIn: true, notes: 'At my door', storagePath: 'me/agency/door.jpg' }
  const entry = { id: 'e', type: 'SYSTEM', content: 'Notes: At my door', metadata }
  const entries = ['1970-01-01T01:00Z', '1970-01-01T03:00Z'].map(
    (timestamp): EntryRow => ({ ...entry, timestamp, audience: 'both', created_at: timestamp, later_notes: null }),
  )
  const report = { guard_id: 'me', organization_id: 'agency', shift_end_time: '1970-01-01T02:00Z' } as ReportRow
  expect(collectShiftMedia(report, entries).map(({ timestamp }) => timestamp)).toEqual([3_600_000])
})
