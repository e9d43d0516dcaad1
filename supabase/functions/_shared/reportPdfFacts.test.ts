import { expect, test } from 'vitest'
import { createReportClock } from './reportClock.ts'
import { layOutIncidents, layOutPhotos } from './reportPdfFacts.ts'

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
