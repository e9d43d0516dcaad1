import { expect, test } from 'vitest'
import { tellColleagueIncidents } from './compliance'
import { appendStructuredSectionsToMarkdown } from './reportText'
import { gatherShiftFacts } from './shiftFacts'

test('the mailed text says that files are still on the phone', () => {
  const tell = (isUploadPending: boolean) => {
    const metadata = { photos: ['a.jpg'], isUploadPending }
    const incident = { id: 'a', type: 'INCIDENT', content: 'Smoke, see photos', timestamp: 1, metadata }
    const shift = { shiftStartTime: 0, shiftEndTime: 2, checkpoints: [], locationPingCount: 0 }
    return appendStructuredSectionsToMarkdown('', gatherShiftFacts({ ...shift, entries: [incident] }), 'UTC')
  }
  expect(tell(true)).toContain("- **Image Count:** 1. Some files are still on the officer's phone.")
  expect(tell(false)).toMatch(/- \*\*Image Count:\*\* 1\n/)
})

test('the mailed text says once that nothing was scanned, and what colleagues reported', () => {
  const checkpoints = [{ id: 'gate', name: 'Gate' }]
  const shift = { shiftStartTime: 0, shiftEndTime: 28_800_000, checkpoints, locationPingCount: 0, entries: [] }
  const summary = `## Summary\n${tellColleagueIncidents(1)}`
  const text = appendStructuredSectionsToMarkdown(summary, gatherShiftFacts({ ...shift, colleagueIncidentCount: 1 }))
  expect(text.match(/Colleagues on the same watch reported/g)).toHaveLength(1)
  expect(text.match(/not scanned|no checkpoints? (was )?scanned/gi)).toEqual(['Not scanned'])
})
