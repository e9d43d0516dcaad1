import { cleanup, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import type { ComponentProps } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import type { ReportMediaItem } from '../../types/reportMedia'
import type { StructuredReportData } from '../../types/structuredReport'
import { ReportTimeZone } from '../ui/reportTimeZone'
import { ReportMediaViewer, StyledReportRenderer } from './StyledReportRenderer'
import { VCDisplay } from './VCDisplay'

type Report = ComponentProps<typeof StyledReportRenderer>

const TEXT =
  'Quiet night.\n## Executive Summary\n- Later summary\n## Observations\n- Door ajar\n## Recommendations\n- Fix it'
const photo = (id: string): ReportMediaItem => ({ id, url: `data:image/png;base64,${id}`, type: 'photo', caption: id })

const DOUBTED = { verified: false, doubt: '2.0km away' }

function measure(scanned: number, expected: number): StructuredReportData {
  const scans = Array.from({ length: scanned }, (_, i) => {
    return { name: `Gate ${i}`, scanMethod: '?', timestamp: i, ...(i === 3 ? DOUBTED : { verified: true }) }
  })
  const missed = Array.from({ length: expected - scanned }, (_, i) => ({
    name: `Dock ${i}`,
    scanMethod: '?',
    rounds: [[]],
  }))
  return {
    shiftStartTime: 0,
    shiftEndTime: 1,
    checkpoints: scans,
    totalCheckpointsVisited: scanned,
    totalCheckpointsExpected: expected,
    visits: [...scans.map(({ name, scanMethod, ...visit }) => ({ name, scanMethod, rounds: [[visit]] })), ...missed],
    incidents: [],
    activityTimeline: [{ timestamp: 0, type: 'SYSTEM', content: 'Left', metadata: { action: 'PATROL_WALK_END' } }],
    imageCount: 0,
    locationPingCount: 0,
  }
}

// The test's document cannot end an animation half-way.
vi.mock('../../controllers/useReducedMotion', () => ({ prefersReducedMotion: () => true }))
afterEach(cleanup)

test.each<[string, Partial<Report>, shown: (string | RegExp)[], absent: (string | RegExp)[]]>([
  [
    'text',
    { markdown: TEXT },
    ['Report Details', 'Later summary', 'Door ajar', 'N/A', 'Unknown'],
    ['Media & Evidence'],
  ],
  ['no text', { markdown: '', media: [photo('a')] }, ['No report content available', '1 item'], []],
  ['only a title', { markdown: '# Title' }, ['Shift Report'], ['Title', 'No report content available']],
  [
    'measured facts',
    { markdown: TEXT, structuredData: measure(4, 5) },
    [
      'Quiet night.',
      'Fix it',
      '3 of 5 verified',
      /unverified, 2.0km away/,
      /^1 checkpoint not scanned .+: Dock 0$/,
      'Patrol End',
    ],
    ['Later summary', 'Door ajar', 'Patrol Compliance'],
  ],
  ['two missed', { structuredData: measure(3, 5) }, [/^2 checkpoints not scanned/], []],
  [
    'none missed',
    { structuredData: { ...measure(3, 3), isCadenceKept: true }, complianceScore: 100 },
    ['3 of 3 verified', 'All checkpoints scanned within required cadence. Excellent patrol coverage.'],
    [/not scanned/],
  ],
  [
    'late rounds',
    {
      structuredData: { ...measure(3, 3), isCadenceKept: false, longestPause: { name: 'Dock 1', ms: 22_200_000 } },
      complianceScore: 100,
    },
    [/later than the required cadence/, 'A checkpoint counts once in a shift, however often it was due.'],
    [/Excellent/, 'Some checkpoints were scanned later than the required cadence.'],
  ],
  [
    'late rounds and no score',
    { structuredData: { ...measure(3, 3), longestPause: { name: 'Dock 1', ms: 22_200_000 } } },
    [/later than the required cadence. Longest time without a scan in this shift: 6h 10m \(Dock 1\)\./],
    ['Patrol Compliance'],
  ],
  [
    'late rounds and a low score',
    {
      structuredData: { ...measure(3, 5), isCadenceKept: false, longestPause: { name: 'Dock 1', ms: 22_200_000 } },
      complianceScore: 60,
    },
    [/Longest time without a scan in this shift: 6h 10m \(Dock 1\)\./, /^Significant compliance gaps/],
    [],
  ],
  ['a note without words', { handoffNotes: '', handoffToGuardName: 'Ann' }, ['Shift Report'], ['Shift Handoff']],
  ['a note', { handoffNotes: 'Bay 4', date: 1 }, ['“Bay 4”', 'All Incoming Personnel'], ['Acknowledged']],
  [
    'a compact note',
    { handoffNotes: 'Bay 4', compact: true },
    [/^Report generated/],
    ['Shift Handoff', 'Shift Report'],
  ],
])('a report with %s', (_, report, shown, absent) => {
  render(<StyledReportRenderer markdown="" {...report} />)
  for (const text of shown) expect(screen.queryAllByText(text).length, String(text)).toBeGreaterThan(0)
  for (const text of absent) expect(screen.queryAllByText(text), String(text)).toEqual([])
})

test('a reader elsewhere sees the clock of the site', () => {
  const data = { ...measure(1, 1), shiftStartTime: Date.UTC(2026, 1, 1, 6), shiftEndTime: Date.UTC(2026, 1, 1, 14) }
  render(
    <ReportTimeZone value="America/Los_Angeles">
      <StyledReportRenderer markdown="" structuredData={data} />
      <ReportMediaViewer
        media={[{ ...photo('a'), timestamp: data.shiftStartTime }]}
        selectedIndex={0}
        onClose={() => {}}
      />
    </ReportTimeZone>,
  )
  expect(screen.getByText('Shift').nextSibling?.textContent).toMatch(/^10:00\sPM – Feb 1, 6:00\sAM/)
  expect(screen.getByText('Shift times in America/Los Angeles')).toBeDefined()
  expect(screen.getByText(/Jan 31, 2026, 10:00\sPM/)).toBeDefined()
})

test.each([
  [89, 'Most checkpoints covered. Some scans may have been missed or delayed.', 1],
  [90, 'Excellent patrol coverage.', 0],
  [69.9, 'Significant compliance gaps detected. Review patrol route and cadence requirements.', 1],
])('a compliance of %d', (complianceScore, verdict, warnings) => {
  render(<StyledReportRenderer markdown="## Compliance" complianceScore={complianceScore} />)
  expect(screen.getByText(verdict)).toBeDefined()
  expect(screen.queryAllByLabelText('Needs attention')).toHaveLength(warnings)
})

test('the verification panel lists what changed the score', () => {
  const breakdown = { baseScore: 100, finalScore: 50, tier: 'WEAK' as const, checkpointCoverage: 0 }
  const { rerender } = render(<VCDisplay tier="WEAK" compactBadge />)
  expect(screen.getByText(/Weak/).textContent).toBe('Weak • 0%')
  rerender(<VCDisplay tier="WEAK" breakdown={breakdown} />)
  expect(screen.queryByText(/Base Score/)).toBeNull()
  rerender(
    <VCDisplay
      tier="WEAK"
      breakdown={{ ...breakdown, voiceLogs: 5, inactivityGap: -20, hardCapApplied: 'START_FAIL' }}
    />,
  )
  const lines = screen.getAllByRole('term').map((term) => [term.textContent, term.nextSibling?.textContent])
  expect(lines).toEqual([
    ['Inactivity Gap', '-20'],
    ['Voice Logs', '+5'],
    ['Hard Cap: START_FAIL', 'cap @ 0'],
  ])
})

test('the viewer goes round its media and ends with Escape', async () => {
  const [onClose, onNavigate] = [vi.fn(), vi.fn()]
  const media = ['a', 'b', 'c'].map(photo)
  const { rerender } = render(<ReportMediaViewer {...{ media, onClose, onNavigate }} selectedIndex={0} />)
  await userEvent.keyboard('{ArrowLeft}')
  rerender(<ReportMediaViewer {...{ media, onClose, onNavigate }} selectedIndex={2} />)
  await userEvent.keyboard('{ArrowRight}')
  expect(onNavigate.mock.calls).toEqual([[2], [0]])

  rerender(<ReportMediaViewer {...{ onClose, onNavigate }} media={[photo('a')]} selectedIndex={0} />)
  await userEvent.keyboard('{ArrowRight}{Escape}')
  expect(onNavigate).toHaveBeenCalledTimes(2)
  expect(onClose).toHaveBeenCalledOnce()
  expect(screen.queryByRole('button', { name: 'Next media item' })).toBeNull()

  rerender(<ReportMediaViewer {...{ media, onClose }} selectedIndex={3} />)
  expect(screen.queryByRole('dialog')).toBeNull()
})
