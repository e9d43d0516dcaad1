import { describe, expect, it, test } from 'vitest'
import type { ShiftReport } from '../../types/shiftReport'
import type { SiteFieldEvent } from '../../types/siteReport'
import { UNFINISHED } from './reportState'
import { buildIncompleteShiftWarnings, detectCoverageGaps, detectOverlappingShifts, formatGap } from './shiftCoverage'
import { buildSiteReport } from './siteReport'
import { renderSiteReportHtml } from './siteReportHtml'

const at = (time: string, day = 2) => new Date(`2026-03-0${day}T${time}:00`).getTime()

function shift(start: string, end: string, changes: Partial<ShiftReport> = {}): ShiftReport {
  return {
    id: `${start}-${end}`,
    shiftId: `${start}-${end}`,
    guardId: 'g1',
    guardName: 'Ana',
    date: at('12:00'),
    summary: '',
    status: 'COMPLETED',
    complianceScore: 80,
    durationHours: 1,
    verificationConfidence: null,
    vcTier: null,
    vcBreakdown: null,
    shiftStartTime: at(start),
    shiftEndTime: at(end),
    ...changes,
  }
}

describe('coverage', () => {
  test.each([
    ['a late handover', ['08:00-16:00', '15:30-23:00'], [30], []],
    ['a handover on the minute', ['08:00-16:00', '16:00-23:00'], [], []],
    ['a pause of 29 minutes', ['08:00-12:00', '12:29-16:00'], [], []],
    ['a pause of 30 minutes', ['08:00-12:00', '12:30-16:00'], [], [30]],
    ['a long shift around a short one', ['08:00-16:00', '09:00-10:00', '17:00-18:00'], [60], [60]],
  ])('%s', (_, shifts, overlaps, gaps) => {
    const reports = shifts.map((text) => shift(text.slice(0, 5), text.slice(6)))
    expect(detectOverlappingShifts(reports).map(({ overlapMinutes }) => overlapMinutes)).toEqual(overlaps)
    expect(detectCoverageGaps(reports).map(({ gapMinutes }) => gapMinutes)).toEqual(gaps)
  })

  it('tells long gaps in hours and days', () => {
    const told = [120, 200, 1439, 10_005].map((minutes) => formatGap(minutes, ' min'))
    expect(told).toEqual(['120 min', '3h 20m', '1d 0h', '6d 23h'])
  })

  it('warns of shifts that may be incomplete', () => {
    const warnings = buildIncompleteShiftWarnings([
      shift('08:00', '08:20', { status: 'PENDING', vcTier: 'UNVERIFIED' }),
      shift('08:00', '09:00', { shiftEndTime: undefined }),
      shift('08:00', '16:00', { summary: `Quiet. ${UNFINISHED}` }),
    ])
    expect(warnings.map((warning) => warning.replace(/ on [\d./]+/, ''))).toEqual([
      "Ana's shift was very short (0.3h) - may be incomplete",
      "Ana's shift is pending review",
      "Ana's shift has unverified presence data",
      "Ana's shift is missing exact time data - overlap detection may be inaccurate",
      `Ana's shift: ${UNFINISHED}`,
    ])
  })
})

it('tells officers, days and totals', () => {
  const event: SiteFieldEvent = {
    id: 'e',
    timestamp: at('10:00', 3),
    type: 'SCAN',
    content: '',
    guardId: 'g2',
    guardName: 'Ben',
    audience: 'admin',
    metadata: null,
    location: null,
    shiftId: 'night',
    date: '2026-03-02',
  }
  const report = buildSiteReport(
    { siteId: 's', startDate: new Date(at('00:00')), endDate: new Date(at('23:59', 3)) },
    [
      shift('08:00', '12:00', { complianceScore: null, status: 'INCIDENT_REVIEW' }),
      shift('12:00', '20:00', { guardId: 'g2', guardName: 'Ben' }),
    ],
    // The night of the day before, and one under way.
    [event, { ...event, guardId: 'g3', guardName: 'Cem', date: '2026-03-03' }],
  )
  expect(report).toMatchObject({
    siteName: 'Unknown Site',
    totalShifts: 2,
    totalHours: 12,
    averageComplianceScore: 80,
    totalIncidents: 1,
    totalScans: 2,
    officersWorked: [
      { name: 'Ben', hours: 8, avgCompliance: 80 },
      { name: 'Ana', hours: 4, avgCompliance: null },
      { name: 'Cem', shifts: 0, hours: 0, avgCompliance: null },
    ],
    // The entries of Ana's shift are deleted by now; its report still knows of an incident.
    officerFieldEventSummaries: [
      { guardName: 'Ben', scans: 1, incidents: 0 },
      { guardName: 'Cem', scans: 1, incidents: 0 },
      { guardName: 'Ana', scans: 0, incidents: 1 },
    ],
    dailyBreakdown: [
      { date: '2026-03-02', shifts: 2, officers: ['Ana', 'Ben'], fieldEvents: [event] },
      { date: '2026-03-03', shifts: 0, officers: ['Cem'] },
    ],
  })
})

it('tells the days of a post that is manned round the clock its gaps, also after a night, and none where a shift may still go on', () => {
  const on = (day: number, start: string, end: string) => {
    const shiftEndTime = at(end, end < start ? day + 1 : day)
    return shift(start, end, {
      id: `${day} ${start}`,
      date: at('12:00', day),
      shiftStartTime: at(start, day),
      shiftEndTime,
    })
  }
  const open = {
    id: 'open',
    guardName: 'Gus',
    date: '2026-03-03',
    shiftStartTime: at('14:00', 3),
    shiftEndTime: Infinity,
  }
  const summary = buildSiteReport(
    { siteId: 's', startDate: new Date(at('00:00')), endDate: new Date(at('23:59', 3)) },
    [
      ...[on(2, '00:00', '03:00'), on(2, '06:45', '22:00'), on(2, '22:00', '06:10')],
      ...[on(3, '00:00', '03:00'), on(3, '06:50', '14:00'), on(3, '22:00', '06:00')],
    ],
    [],
    { openShifts: [open], earlier: [on(1, '06:00', '13:00'), on(1, '22:00', '06:10')] },
  )
  expect(summary.dailyBreakdown).toMatchObject([
    { date: '2026-03-02', gapMinutes: 35, hasOverlap: false },
    { date: '2026-03-03', gapMinutes: 40, hasOverlap: true },
  ])
  expect(summary.coverageAnalysis.totalGapMinutes).toBe(75)
  expect(summary.incompleteShiftWarnings).toEqual([
    expect.stringMatching(/^Gus's shift on 3\/3\/2026 has not ended yet/),
  ])
})

it('takes the time in which the site was guarded for another client for no gap, and names nobody of it', () => {
  const on = (day: number, start: string, end: string, changes: Partial<ShiftReport> = {}) => {
    const times = { date: at('12:00', day), shiftStartTime: at(start, day), shiftEndTime: at(end, day) }
    return shift(start, end, { id: `${day} ${start}`, ...times, ...changes })
  }
  const foreign = { guardName: 'Eve', clientName: 'Mill' }
  const summary = buildSiteReport(
    { siteId: 's', startDate: new Date(at('00:00', 1)), endDate: new Date(at('23:59', 9)) },
    [
      on(1, '08:00', '10:00', { guardName: 'Before her wedding' }),
      on(1, '11:00', '20:00'),
      on(8, '08:00', '10:00'),
      on(8, '14:00', '20:00'),
    ],
    [],
    { others: [on(3, '08:00', '20:00', foreign), on(5, '08:00', '20:00', foreign), on(8, '10:00', '13:00', foreign)] },
  )
  expect(summary.coverageAnalysis).toMatchObject({
    coverageGaps: [{ gapStart: at('10:00', 1), precedingGuardName: 'Ana' }],
    totalGapMinutes: 60,
  })
  expect(summary.dailyBreakdown.map(({ gapMinutes }) => gapMinutes)).toEqual([60, 0])
  expect(summary.otherClients).toEqual(['Mill'])
  const page = renderSiteReportHtml({ summary, organizationName: 'Harbor', hasGapWarnings: true, evidence: [] }, '')
  expect(page).not.toMatch(/Mill|Eve/)
})

it('says of how many shifts an average speaks: beside a colleague who walks, few have a score', () => {
  const range = { siteId: 's', startDate: new Date(at('00:00')), endDate: new Date(at('23:59', 4)) }
  const nights = [null, 0, null].map((complianceScore, i) =>
    shift('08:00', '16:00', { id: `${i}`, date: at('12:00', i + 2), complianceScore }),
  )
  const walks = nights.map((night) => ({
    ...night,
    id: `walk ${night.id}`,
    guardId: 'g2',
    guardName: 'Ben',
    complianceScore: 100,
  }))
  const summary = buildSiteReport(range, [...nights, ...walks], [])
  const page = new DOMParser().parseFromString(
    renderSiteReportHtml({ summary, organizationName: 'Harbor', hasGapWarnings: true, evidence: [] }, ''),
    'text/html',
  )
  const rows = [...page.querySelectorAll('tbody tr')].map((row) => row.textContent?.trim())
  expect(rows.slice(0, 2)).toEqual(['Ana324h0% in 1 shift', 'Ben324h100%'])
})

it('counts the same photos on screen, by officer and on paper, and names what was left out', () => {
  const shared = { shiftId: 's1', date: '2026-03-02', timestamp: at('10:00'), guardName: 'Ana' }
  const entry = { ...shared, audience: 'both', location: null } as const
  const events: SiteFieldEvent[] = [
    { ...entry, id: '1', guardId: 'g1', type: 'IMAGE', content: '', metadata: { storagePaths: ['a.jpg', 'b.jpg'] } },
    { ...entry, id: '2', guardId: 'g2', type: 'INCIDENT', content: '', metadata: { photos: ['c.jpg'], videos: ['d'] } },
  ]
  const range = { siteId: 's', startDate: new Date(at('00:00')), endDate: new Date(at('23:59')) }
  const roundsRemark = 'Not scanned: Pharmacy.'
  const summary = buildSiteReport(range, [shift('08:00', '16:00', { roundsRemark })], events)
  expect(summary.totalImages).toBe(3)
  expect(summary.officerFieldEventSummaries.map(({ images }) => images)).toEqual([2, 1])
  const input = { summary, organizationName: 'Harbor & Sons', hasGapWarnings: true, evidence: [] }
  const page = renderSiteReportHtml(input, '')
  expect(page).toContain('<dt>Photos Captured</dt><dd class="">3</dd>')
  expect(page).toContain(roundsRemark)
})

it('prints a busy day’s scans by officer and checkpoint, beside its single entries', () => {
  const scans = Array.from({ length: 24 }, (_, n): SiteFieldEvent => {
    const checkpointName = n % 2 ? 'Dock' : 'Gate'
    const content = `Verified Checkpoint: ${checkpointName}`
    const timestamp = at('20:10') + n * 600_000
    const scan = { id: `s${n}`, timestamp, type: 'SCAN', content, guardId: 'g1', guardName: 'Ana' } as const
    return { ...scan, audience: 'both', location: null, metadata: { checkpointName }, shiftId: 's', date: '2026-03-02' }
  })
  const alert = {
    ...scans[0],
    id: 'a',
    type: 'ALERT',
    content: 'Late',
    metadata: { actionTaken: 'Rung up' },
  } as SiteFieldEvent
  const print = (events: SiteFieldEvent[]) => {
    const range = { siteId: 's', startDate: new Date(at('00:00')), endDate: new Date(at('23:59')) }
    const summary = buildSiteReport(range, [shift('08:00', '16:00')], events)
    const input = { summary, organizationName: 'Harbor & Sons', hasGapWarnings: true, evidence: [] }
    const page = new DOMParser().parseFromString(renderSiteReportHtml(input, ''), 'text/html')
    return [...page.querySelectorAll('.day td:last-child')].map((cell) => cell.textContent?.trim())
  }
  const doubtful = { ...scans[1], content: 'Checkpoint Scanned (GPS Unverified): Dock' } as SiteFieldEvent
  expect(print([alert, doubtful, ...scans])).toEqual([
    'Ana LateAction taken: Rung up',
    'Ana Checkpoint Scanned (GPS Unverified): Dock',
    expect.stringMatching(/^8:10.*11:50\sPM$/),
    expect.stringMatching(/^8:20.*11:40\sPM Mar 3, 12:00\sAM$/),
  ])
  expect(print(scans.slice(0, 2))).toEqual(['Ana Verified Checkpoint: Gate', 'Ana Verified Checkpoint: Dock'])
  const statement = `${'He saw a van. '.repeat(30)}Plate 8KLM442`
  expect(print([{ ...alert, type: 'OBSERVATION', content: statement }])[0]).toContain('Plate 8KLM442')
  const checkIn = { type: 'SYSTEM', content: `Manual Location Check-In\nNotes: ${statement}` } as const
  expect(print([{ ...alert, ...checkIn, metadata: { isManualCheckIn: true } }])[0]).toContain('Plate 8KLM442')
})
