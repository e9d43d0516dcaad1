import { expect, test } from 'vitest'
import { activityLabel, type ReportHtmlInput, renderReportHtml } from './reportHtml'

const REPORT: ReportHtmlInput = {
  guardName: "Ann O'Neil <b>",
  date: Date.parse('2026-03-02T12:00:00Z'),
  durationHours: 8,
  status: 'COMPLETED',
  summary: '## Summary\nQuiet.',
  reportId: 'r1',
}
const START = Date.parse('2026-03-02T23:30:00Z')

function read(changes: Partial<ReportHtmlInput>): Document {
  return new DOMParser().parseFromString(renderReportHtml({ ...REPORT, ...changes }), 'text/html')
}

const readTexts = (page: Document, selector: string) =>
  [...page.querySelectorAll(selector)].map((node) => node.textContent)

test('shows key figures and facts, also where they are missing', () => {
  const bare = read({ complianceScore: 0 })
  expect(bare.title).toContain("Ann O'Neil <b>")
  expect(readTexts(bare, '.figures dd')).toEqual(['8h', '0%', 'N/A', '✓ OK'])
  expect(bare.querySelector('.figures .bad')?.textContent).toBe('0%')
  expect(bare.querySelectorAll('section h2')).toHaveLength(1)

  const times = { shiftStartTime: START, shiftEndTime: START + 8 * 3_600_000, timezone: 'Asia/Tokyo' }
  const facts = read({ ...times, status: 'INCIDENT_REVIEW' }).querySelectorAll('.facts > div')
  expect(facts).toHaveLength(6)
  expect(facts[1]?.textContent).toBe('DATEMarch 3, 2026')
  expect(facts[2]?.textContent).toMatch(/CLOCK IN.*Mar 3, 2026.*8:30/)
  expect(facts[5]?.textContent).toBe('')
})

test('lists visits, missed checkpoints and media', () => {
  const visit = { timestamp: START, verified: true }
  const doubted = { timestamp: START, verified: false, doubt: 'no position' }
  const page = read({
    structuredData: {
      shiftStartTime: START - 86_400_000,
      shiftEndTime: START,
      checkpoints: [],
      totalCheckpointsVisited: 1,
      totalCheckpointsExpected: 2,
      visits: [
        { name: 'Gate', scanMethod: 'NFC', rounds: [[visit, doubted], []] },
        { name: 'Dock', scanMethod: 'QR', rounds: [[], []] },
      ],
      incidents: [
        { timestamp: START, category: 'FIRE', severity: 'HIGH', description: 'Smoke', isUploadPending: true },
      ],
      activityTimeline: [],
      imageCount: 0,
      locationPingCount: 0,
    },
    media: [{ url: 'https://x.test/not-embedded.jpg' }],
  })
  expect(readTexts(page, 'td:nth-child(3)')).toEqual(['2×', 'Missed'])
  expect(readTexts(page, 'td:nth-child(4)')).toEqual([expect.stringMatching(/M.*M.*unverified, no position$/), '–'])
  expect(page.body.textContent).toContain('⚠ 1 checkpoint(s) not scanned during this shift: Dock')
  expect(readTexts(page, 'section h2').at(-1)).toBe('Evidence & Documentation (1 item)')
  expect(page.querySelectorAll('figure img')).toHaveLength(0)
  expect(readTexts(page, '.incident time')).toEqual([expect.stringMatching(/^Mar \d, \d+:\d+\s.M$/)])
  expect(readTexts(page, '.incident .warn')).toEqual(["Some files are still on the officer's phone."])
})

test.each([
  ['SYSTEM', 'PATROL_WALK_END', 'Patrol End'],
  ['SYSTEM', undefined, 'System Event'],
  ['PATROL_SUMMARY', undefined, 'PATROL SUMMARY'],
] as const)('names the activity %s %s', (type, action, label) => {
  expect(activityLabel({ timestamp: 0, content: '', type, metadata: { action } })).toBe(label)
})
