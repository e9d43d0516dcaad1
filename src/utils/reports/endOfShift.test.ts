import { expect, it } from 'vitest'
import type { LogEntry } from '../../types/log'
import { buildEndShiftFallbackReport, checkEndLocation, computeShiftFigures, type FinishedShift } from './endOfShift'
import { isLocalReport } from './isLocalReport'

const START = Date.UTC(2026, 5, 1, 8)
const SITE = { lat: 40, lng: -100 }
/** Metres north of the site. */
const at = (meters: number) => ({ lat: 40 + (meters / 6_371_000) * (180 / Math.PI), lng: -100 })

const log = (type: LogEntry['type'], content = '', metadata?: LogEntry['metadata'], timestamp = START): LogEntry => ({
  ...{ id: crypto.randomUUID(), type, content, metadata, timestamp },
})
const shift = (changes: Partial<FinishedShift> = {}): FinishedShift => ({
  ...{ logs: [], pings: [], checkpoints: [], shiftStartTime: START, siteLocation: SITE },
  ...changes,
})

it.each([
  [{ currentLocation: at(1149) }, 'verified'],
  [{ currentLocation: at(1151) }, 'off_site'],
  [{ currentLocation: at(1151), geofenceRadius: 0 }, 'off_site'],
  [{ currentLocation: at(1299), geofenceRadius: 300 }, 'verified'],
  [{}, 'unknown'],
  [{ currentLocation: at(9000), siteLocation: undefined }, 'unknown'],
  [{ currentLocation: at(9000), siteLocation: { lat: 0, lng: 0 } }, 'unknown'],
])('judges where the shift ends: %o', (changes, status) => {
  expect(checkEndLocation(shift(changes)).status).toBe(status)
})

it.each([
  ['a ping at the last moment', { pings: [{ ...at(149), timestamp: START + 300_000 }] }, true, false],
  ['the ping that opened the patrol', { pings: [{ ...at(0), timestamp: START - 500 }] }, true, false],
  ['the test on site', { logs: [log('SYSTEM', '', { action: 'PATROL_START', isOnSite: true })] }, true, false],
  ['a ping too late', { pings: [{ ...at(0), timestamp: START + 300_001 }] }, false, false],
  ['a ping too far away', { pings: [{ ...at(151), timestamp: START }] }, false, false],
  ['a scan at the last moment', { logs: [log('SCAN', '', {}, START + 600_000)] }, false, true],
  ['a scan too late', { logs: [log('SCAN', '', {}, START + 600_001)] }, false, false],
  ['a site without a place', { siteLocation: undefined }, true, false],
])('verifies the start by %s', (_, changes, startVerificationPassed, startFallbackEvidence) => {
  const figures = computeShiftFigures(shift(changes), START + 9_000_000)
  expect(figures).toMatchObject({ startVerificationPassed, startFallbackEvidence, hours: '2.5' })
})

it('writes a report of its own, which readers know as such', () => {
  const logs = [log('SCAN'), log('INCIDENT', '[FIRE] Smoke')]
  const report = buildEndShiftFallbackReport('Ana Ruiz', '', Date.now() - 5_400_000, logs, 12)
  expect(report.split('\n')).toEqual([
    '# End of Watch Report',
    '',
    '**Officer:** Ana Ruiz',
    '**Site:** Unknown Site',
    `**Date:** ${new Date().toLocaleDateString()}`,
    '',
    '## Shift Summary',
    '',
    '- **Duration:** 1.5 hours',
    '- **Total Scans:** 1',
    '- **Incidents Reported:** 1',
    '- **GPS Pings:** 12',
    '',
    '## Incidents',
    '',
    `1. ${new Date(START).toLocaleTimeString()} - [FIRE] Smoke`,
    '',
    '---',
    '*Locally generated summary*',
    '',
  ])
  expect(isLocalReport(report)).toBe(true)
  expect(isLocalReport('# Shift Report (Locally Generated)\n')).toBe(true)
  expect(isLocalReport('# Shift Report\n')).toBe(false)
})
