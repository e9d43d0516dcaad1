import { expect, test } from 'vitest'
import { createReportClock } from './reportClock.ts'
import { layOutPhotos } from './reportPdfFacts.ts'

test('each photo has its whole caption, and the time at the site', () => {
  const photos = ['Gate closed', 'Dock clear', 'Fence bent'].map((caption, i) => {
    return { id: caption, timestamp: i * 60_000, caption, isVideo: false, dataUrl: 'data:' }
  })
  const page = JSON.stringify(layOutPhotos(photos, createReportClock('America/Los_Angeles')))
  for (const { caption } of photos) expect(page).toContain(`PM\\n${caption}`)
})
